import { recordOf, textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { withLimit } from "../../../base/wait";
import { startSettings } from "../../platform/start-settings";
import { type Reply, readStart, readStatus } from "../rules/card/answers";
import type { ChargeEvent } from "../rules/card/charge";
import type { CardAttempt } from "./attempts";
import { type CardRequest, callCards, ensureDeviceSecret } from "./endpoints";

/** A charge that this window takes to its end. */
export interface Run {
  attempt: CardAttempt;
  /** Of the last start, or the last question: why it was refused or declined, and the tip. */
  reply: Reply;
  /** Why it did not begin, where the reply has no code for it. */
  problem?: string;
  /** The card was charged, and the device could not keep the payment. */
  failure?: string;
}

export interface Answer {
  event: ChargeEvent;
  intentId?: string;
  /** What happened right after it. */
  next?: ChargeEvent;
}

/** What a charge asks of a reader. Nothing of it fails: no answer is an answer too. */
export interface Reader {
  /** `isSearch`: only looks for a charge whose answer was lost. `onNews` hears when it is worth asking again. */
  start(run: Run, isSearch: boolean, onNews: () => void): Promise<Answer>;
  ask(run: Run): Promise<Answer>;
  cancel(run: Run): Promise<Answer>;
}

type Request = Omit<CardRequest, "branch" | "isTest">;

/** The reader that the cloud drives. */
export const cloudReader: Reader = {
  /** The search for a lost start lights up no reader: the next guest may be holding a card to it. */
  async start(run, isSearch) {
    const { key, amountCents, names, orderId } = run.attempt;
    const charge = { idempotencyKey: key, amountCents };
    const ofOrder = { ...charge, orderId: orderId ?? names[0]! };
    if (isSearch) return create(run, { name: "createPi", fields: ofOrder }, true);
    const started = orderId
      ? await startForOrder(run, ofOrder)
      : await create(run, { name: "fastCardPay", fields: { ...charge, localOrderRef: names[0]! } });
    if (started.event === "started" && isSimulated()) {
      await ask(run, { name: "simulateCard", fields: { cardNumber: "4242424242424242" } });
    }
    return started;
  },

  ask: askForStatus,

  async cancel(run) {
    const { ending = "", intentId } = run.attempt.charge;
    // two computers can work as one counter, and the next guest may be at the reader that they share
    const named = intentId && { paymentIntentId: intentId };
    const fields = { reason: REASONS[ending] ?? "pi_canceled", ...named };
    const request = { name: "cancelReaderAction", fields };
    return { event: isDone(await ask(run, request)) ? "released" : "held" };
  },
};

/** Why the reader is to stop, in the words of the card functions. */
const REASONS: Record<string, string> = {
  back: "user_cancel",
  stop: "user_cancel",
  timeout: "timeout",
  declined: "pi_requires_payment_method",
};

async function create(run: Run, request: Request, isSearch = false): Promise<Answer> {
  run.reply = await ask(run, request, 30 * SECOND);
  if (codeOf(run.reply) === "DEVICE_SECRET_INVALID" && (await ensureDeviceSecret(true))) {
    run.reply = await ask(run, request, 30 * SECOND);
  }
  return readStart(run.reply, isSearch);
}

/** Where one function does not do both, the charge is made first and then put on the reader. */
async function startForOrder(run: Run, fields: Request["fields"]): Promise<Answer> {
  const started = await create(run, { name: "createAndProcessPi", fields });
  const code = codeOf(run.reply) || `HTTP_${run.reply.http}`;
  if (started.event !== "refused" || !/404|NOT_FOUND|CANNOT/.test(code)) return started;
  const made = await create(run, { name: "createPi", fields });
  if (made.event !== "started") return made;
  const shown = await ask(run, { name: "processOnReader", fields: { paymentIntentId: made.intentId! } });
  return isDone(shown) ? made : { ...made, next: "timeout" };
}

/** A technician wants a test card to pay at once. */
function isSimulated(): boolean {
  const [address, device] = startSettings("simulate", "simulateTerminal");
  return /^(1|true)$/i.test(address) || device === "1";
}

export async function askForStatus(run: Run): Promise<Answer> {
  const fields = { paymentIntentId: run.attempt.charge.intentId!, includeReader: "1" };
  run.reply = await ask(run, { name: "getPiStatus", method: "GET", fields });
  return { event: run.reply.http === 200 ? readStatus(run.reply.body) : "unknown" };
}

/** Sends a request for a charge. An answer that comes after the limit speaks of what was before, and is dropped. */
export function ask(
  { attempt: { branch, isTest } }: Run,
  request: Request,
  limitMs = 12 * SECOND,
): Promise<Reply> {
  return withLimit(callCards({ ...request, branch, isTest }), limitMs).catch(() => ({}));
}

const isDone = ({ http, body }: Reply) => http === 200 && recordOf(body).ok === true;

export function codeOf({ body }: Reply): string {
  return textOf(recordOf(body).error);
}
