import { currentTime } from "../../../base/clock";
import { randomUuid } from "../../../base/ids";
import type { Cents } from "../../../base/money";
import { createSignal } from "../../../base/signal";
import { ifFree } from "../../../base/store";
import { messageOf } from "../../../base/text";
import { MINUTE, SECOND } from "../../../base/time";
import { delay, withLimit } from "../../../base/wait";
import { getRestaurantContext, STORAGE_FULL } from "../../identity/context";
import { isEditWaiting } from "../../orders/edits/waiting-edit";
import { readTip } from "../rules/card/answers";
import { afterEvent, type Charge, type ChargeEvent, foundCharge, newCharge } from "../rules/card/charge";
import { checkTap, inTheWay, type Tap, type TapAnswer } from "../rules/card/tap";
import { bookCard } from "../take-payment";
import { androidReader } from "./android";
import { type CardAttempt, forgetAttempt, keepAttempt, listAttempts } from "./attempts";
import { cloudIdAmong } from "./names";
import { type Answer, ask, cloudReader, type Run } from "./reader";
import { startCardStripeReconcileLoop } from "./reconcile";

/** Each step of each charge. */
export const chargeChanged = createSignal<Run>();

const runs = new Map<string, Run>();
const wake = new Map<string, () => void>();

const QUESTION_EVERY = 6.5 * SECOND;
const GUEST_HAS = { cloud: 2 * MINUTE, android: 90 * SECOND };

export type NewAttempt = Pick<
  CardAttempt,
  "names" | "displayNumber" | "amountCents" | "payment" | "isTest" | "road" | "orderId"
>;

/**
 * Fails, with nothing sent, when the device has no room to remember it, or when another tap, perhaps in another window, was
 * faster.
 */
export function startCharge(given: NewAttempt): Run {
  if (checkTap({ tender: "card", names: given.names }, openCharges()) !== "take") {
    throw new Error("Card payment is already processing for this order. Please wait.");
  }
  const { uid, branch } = getRestaurantContext();
  const attempt = { ...given, uid, branch, key: randomUuid(), at: currentTime(), charge: newCharge() };
  if (keepAttempt(attempt) !== "stored") throw new Error(STORAGE_FULL);
  const run: Run = { attempt, reply: {} };
  void ifFree(lockOf(attempt), () => work(run), { isNew: true });
  return run;
}

/** The charge, once its start was answered or given up. */
export function whenStarted(run: Run): Promise<Run> {
  return new Promise((resolve) => {
    const stop = chargeChanged.listen((changed) => {
      if (changed !== run || run.attempt.charge.next === "start") return;
      stop();
      resolve(run);
    });
  });
}

/** Takes up what a closed or reloaded window has left. Once this is done, the charges on record say which are left. */
export async function takeUpCharges(): Promise<void> {
  const others = listAttempts().filter(({ key }) => !runs.has(key));
  await Promise.all(others.map((attempt) => new Promise<void>((resolve) => takeUp(attempt, resolve))));
}

/** `onKnown` hears that the charge is taken up, or that another window has it. */
function takeUp({ key, ...left }: CardAttempt, onKnown: () => void): void {
  void ifFree(lockOf({ key }), async () => {
    // the charge may have ended while its window still held it
    if (runs.has(key) || !listAttempts().some((attempt) => attempt.key === key)) return;
    const attempt = { ...left, key, charge: foundCharge(left.charge.intentId) };
    // nobody stands at the reader for it any more, whatever its window had noted last
    keepAttempt(attempt);
    const isOver = work({ attempt, reply: {} });
    onKnown();
    await isOver;
  }).finally(onKnown);
}

export function endCharge(run: Run, why: "back" | "stop"): void {
  note(run, why);
}

/** Its order shows the charge, and the tip, before the reader has answered. */
export function endBooked(run: Run, tipCents: Cents): void {
  if (run.attempt.charge.end) return;
  run.reply = { http: 200, body: { tipCents } };
  note(run, "succeeded");
}

/**
 * Whether money may be taken now. What is in the way is asked to end, which takes at most five seconds; "charged" means
 * that a card has paid meanwhile.
 */
export async function clearTheWay(tap: Tap): Promise<TapAnswer | "charged"> {
  await takeUpCharges();
  const isOfOrder = ({ attempt }: Run) => attempt.names.some((name) => tap.names.includes(name));
  const unbooked = [...runs.values()].filter(({ failure }) => failure);
  for (const run of unbooked) {
    book(run);
    if (!run.failure) chargeChanged.emit(run);
  }
  // the order's row does not show it yet
  if (unbooked.some((run) => !run.failure && isOfOrder(run))) return "charged";
  const answer = checkTap(tap, openCharges());
  if (answer !== "settle") return answer;
  const others = inTheWay(tap, openCharges()).map(({ key }) => key);
  const runsOfOthers = () => others.map((key) => runs.get(key)).filter((run) => run !== undefined);
  for (const run of runsOfOthers()) note(run, "stop");
  const isOver = () => !openCharges().some(({ key }) => others.includes(key));
  const ended = new Promise<void>((resolve) => {
    const stop = chargeChanged.listen(() => {
      if (!isOver()) return;
      stop();
      resolve();
    });
    setTimeout(stop, 5 * SECOND);
  });
  if (!isOver()) await withLimit(ended, 5 * SECOND).catch(() => undefined);
  const isPaid = (run: Run) => !run.failure && run.attempt.charge.end === "charged" && isOfOrder(run);
  return runsOfOthers().some(isPaid) ? "charged" : checkTap(tap, openCharges(), true);
}

/** Whether cash can be taken at once, as nearly always. */
export function isFreeFor(tap: Tap): boolean {
  return checkTap(tap, openCharges()) === "take";
}

interface CashAnswers {
  /** A guest is paying by card at this moment, or has just done so. */
  tell(answer: "refuse" | "charged"): void;
  /** Nobody knows what became of the card: whether cash is taken as well, a person decides. */
  ask(cents: Cents): Promise<boolean> | boolean;
}

/** Before any cash is taken: a card of the same order may be at a reader, whichever window asked for it. */
export async function mayTakeCash(tap: Tap, { tell, ask }: CashAnswers): Promise<boolean> {
  if (isFreeFor(tap)) return true;
  const answer = await clearTheWay(tap);
  if (answer === "take") return true;
  if (answer === "refuse" || answer === "charged") {
    tell(answer);
    return false;
  }
  const unclear = () => inTheWay(tap, openCharges());
  const isTaken = await ask(unclear().reduce((sum, { amountCents }) => sum + amountCents, 0));
  // a charge that has ended meanwhile is left alone
  for (const attempt of isTaken ? unclear() : []) {
    const known = runs.get(attempt.key)?.attempt ?? attempt;
    known.isAccepted = true;
    keepAttempt(known);
  }
  return isTaken;
}

/** The latest charge of the order that this window knows. */
export function findRun(names: readonly string[]): Run | undefined {
  return [...runs.values()].findLast(({ attempt }) => attempt.names.some((name) => names.includes(name)));
}

/** The charges that this window takes to their end. */
export function listOpenRuns(): Run[] {
  return [...runs.values()].filter(({ attempt }) => !attempt.charge.end);
}

/** The charge for which a reader waits at this moment. */
export function findAtReader(): CardAttempt | undefined {
  return openCharges().find(({ charge }) => !charge.ending);
}

/**
 * The charges that are in the way of other money. One that was made and could not be booked is, too: its order still looks
 * unpaid.
 */
function openCharges(): CardAttempt[] {
  return listAttempts().map((attempt) => {
    const { charge } = attempt;
    if (!charge.end) return attempt;
    return { ...attempt, charge: { ...charge, ending: charge.ending ?? "found", reader: "released" } };
  });
}

const lockOf = ({ key }: Pick<CardAttempt, "key">) => `card:${key}`;

async function work(run: Run): Promise<void> {
  const { key, road, isTest } = run.attempt;
  runs.set(key, run);
  const patience = setTimeout(() => note(run, "timeout"), GUEST_HAS[road]);
  chargeChanged.emit(run);
  const link: Link = { isDone: road === "android" };
  let questions = 0;
  let isLookedAfter = isTest;
  let hasLetGo = false;
  while (!run.attempt.charge.end) {
    // no card can pay any more, so the next answer is the last
    if (!hasLetGo) await pause(run, questions);
    const { next, isUnclear } = run.attempt.charge;
    questions = isUnclear ? questions + 1 : 0;
    if (run.attempt.charge.end) break;
    const answer = await requestOf(run, next, () => wake.get(key)?.());
    hasLetGo = answer.event === "released";
    note(run, answer.event, answer.intentId);
    if (answer.next) note(run, answer.next);
    linkToOrder(run, link);
    const orderId = cloudIdAmong(run.attempt.names);
    if (run.attempt.charge.isUnclear && orderId && !isLookedAfter && !isEditWaiting(run.attempt.names)) {
      isLookedAfter = true;
      startCardStripeReconcileLoop(orderId);
    }
  }
  clearTimeout(patience);
  if (run.attempt.charge.end === "charged") void linkPaid(run, link);
}

function note(run: Run, event: ChargeEvent, intentId?: string): void {
  const before = run.attempt.charge;
  if (before.end) return;
  const charge = afterEvent(before, event, intentId);
  run.attempt = { ...run.attempt, charge };
  if (charge.end === "charged") book(run);
  else if (charge.end) forgetAttempt(run.attempt);
  else keepAttempt(run.attempt);
  if (event === "back" || event === "timeout" || event === "stop") wake.get(run.attempt.key)?.();
  chargeChanged.emit(run);
}

/**
 * Books the charge on its order; booked twice it counts once. Until the payment is stored the charge stays on record, and
 * every tap tries again.
 */
function book(run: Run): void {
  const { payment, amountCents, charge } = run.attempt;
  try {
    bookCard(payment, { intentId: charge.intentId!, amountCents, tipCents: readTip(run.reply.body) });
    delete run.failure;
    forgetAttempt(run.attempt);
  } catch (error) {
    run.failure = messageOf(error);
    keepAttempt(run.attempt);
  }
}

function requestOf(run: Run, next: Charge["next"], onNews: () => void): Promise<Answer> {
  const reader = run.attempt.road === "android" ? androidReader : cloudReader;
  if (next === "cancel") return reader.cancel(run);
  return next === "ask" ? reader.ask(run) : reader.start(run, next === "find", onNews);
}

/**
 * The pause before the next question about a charge: none while it ends, and ever longer while nobody can say what became of
 * it.
 */
function pause({ attempt: { key, charge } }: Run, questions: number): Promise<void> {
  const isQuestion = charge.next === "ask" || charge.next === "find";
  if (!isQuestion || (charge.ending && !charge.isUnclear)) return Promise.resolve();
  const ms = Math.min(MINUTE, QUESTION_EVERY * 2 ** Math.max(0, questions - 1));
  return new Promise((resolve) => {
    const go = () => {
      clearTimeout(timer);
      wake.delete(key);
      resolve();
    };
    const timer = setTimeout(go, ms);
    wake.set(key, go);
  });
}

interface Link {
  isDone: boolean;
  isUnderWay?: boolean;
}

/** Tells the cloud which order the charge is for: then it books the charge also when this device never learns of it. */
function linkToOrder(run: Run, link: Link): void {
  const { charge } = run.attempt;
  if (link.isDone || link.isUnderWay || !charge.intentId || charge.end === "none") return;
  const orderId = cloudIdAmong(run.attempt.names);
  // once it knows the order, the cloud books the card at once, and what was changed before would come too late
  if (!orderId || isEditWaiting(run.attempt.names)) return;
  link.isUnderWay = true;
  void ask(run, { name: "linkPiToOrder", fields: { paymentIntentId: charge.intentId, orderId } }).then(
    ({ http }) => {
      link.isDone = http === 200;
      link.isUnderWay = false;
    },
  );
}

/**
 * A guest can be quicker than the order, without which the card processor knows nothing of what he has paid. After a request
 * that got lost, none is sent for a while.
 */
async function linkPaid(run: Run, link: Link): Promise<void> {
  for (let tries = 0; !link.isDone && tries < 5; tries++) {
    await delay(QUESTION_EVERY * 2 ** tries);
    linkToOrder(run, link);
  }
}
