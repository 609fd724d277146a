/**
 * The life of one charge, from the tap on Card to its end. A guest may have paid long before this device hears of it, so
 * a charge ends in two ways only: it was made, or it is certain that it never will be. Silence ends nothing.
 */
export interface Charge {
  /** The card processor's id of the charge. */
  intentId?: string;
  /** `held`: the reader did not take the cancel, and may still take a card. */
  reader: "waits" | "held" | "released";
  /** Why it is to end; the first reason stays. */
  ending?: Ending;
  /** Nobody can say now whether a card was charged. */
  isUnclear?: boolean;
  end?: "charged" | "none";
  next: Request;
}

/** What to do next: ask the cloud or the reader for something, or keep its end. */
export type Request = "start" | "find" | "ask" | "cancel" | "book" | "forget";

type Ending = "back" | "timeout" | "declined" | "lost" | "stop" | "found";

export type ChargeEvent =
  /** Of a start, or of the search for one whose answer was lost. */
  | "started"
  | "refused"
  | "lost"
  /** Of a question: `waits` is for a card, `unknown` is all that settles nothing, silence too. */
  | "succeeded"
  | "canceled"
  | "declined"
  | "waits"
  | "unknown"
  /** Of a cancel. */
  | "released"
  | "held"
  /** From outside; `stop` when other money is to be taken. */
  | "back"
  | "timeout"
  | "stop";

export function newCharge(): Charge {
  return { reader: "waits", next: "start" };
}

/** A charge on record that no window works on any more. */
export function foundCharge(intentId?: string): Charge {
  const found: Charge = { reader: "waits", ending: "found", next: "find" };
  return intentId ? { ...found, intentId, next: "ask" } : found;
}

export function afterEvent(charge: Charge, event: ChargeEvent, intentId?: string): Charge {
  if (charge.end) return charge;
  const isNamed = event === "started" || event === "succeeded";
  const after: Charge = { ...charge, ...(isNamed && intentId && { intentId }) };
  const ending = endingOf(event);
  if (ending) after.ending ??= ending;
  if (event === "released" || event === "held") after.reader = event;
  if (event === "stop") delete after.isUnclear;
  if (leavesOpen(charge, event)) after.isUnclear = true;
  const end = endOf(after, event);
  if (end) after.end = end;
  after.next = nextOf(after, event);
  return after;
}

function endingOf(event: ChargeEvent): Ending | undefined {
  const isEnding =
    event === "back" || event === "timeout" || event === "stop" || event === "declined" || event === "lost";
  return isEnding ? event : undefined;
}

/** A reader that still waits for a card is no news before it was asked to stop. */
function leavesOpen({ ending, reader }: Charge, event: ChargeEvent) {
  if (event === "lost") return true;
  if (!ending) return false;
  return event === "unknown" || event === "declined" || (event === "waits" && reader !== "waits");
}

function endOf({ reader }: Charge, event: ChargeEvent): Charge["end"] {
  if (event === "succeeded") return "charged";
  if (event === "refused" || event === "canceled") return "none";
  const isOver = reader === "released" && (event === "waits" || event === "declined");
  return isOver ? "none" : undefined;
}

function nextOf({ end, intentId, ending, reader, next }: Charge, event: ChargeEvent): Request {
  if (end) return end === "charged" ? "book" : "forget";
  if (!intentId) return event === "lost" || next === "find" ? "find" : "start";
  const wasTried = event === "released" || event === "held";
  return ending && reader !== "released" && !wasTried ? "cancel" : "ask";
}

/** What the cashier sees of it. */
export type Shown = "prompt" | "checking" | "unclear" | "charged" | "none";

export function shownOf({ end, isUnclear, ending }: Charge): Shown {
  if (end) return end;
  if (isUnclear) return "unclear";
  return ending ? "checking" : "prompt";
}
