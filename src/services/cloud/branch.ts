import { collection, runTransaction, type Transaction, waitForPendingWrites } from "firebase/firestore";
import { messageOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { LateError, withLimit } from "../../base/wait";
import { getRestaurantContext } from "../identity/context";
import { getCloud, NO_ANSWER } from "./client";
import { isDeadDatabase, isLikelyTransientNetworkError } from "./rules/connection";

/** What a branch has in the cloud's database, and how long a screen waits for it. */

type BranchCollection =
  | "deadLetterTasks"
  | "devices"
  | "employees"
  | "orderIdempotency"
  | "orders"
  | "printJobs"
  | "reconciliationDaily"
  | "reconciliationReports"
  | "roles"
  | "securityLogs"
  | "settings"
  | "views";

/** Of the branch that the device works for, unless another one is named. */
export function branchCollection(name: BranchCollection, branch = getRestaurantContext().branch) {
  return collection(getCloud().database, "branches", branch, name);
}

const LIMIT = 10 * SECOND;

const RESTART =
  "Restart this device, then try again. If this comes back, its storage is full: contact support.";

/** For what has to be known before the work goes on. The kit's own words for what went wrong are not for staff. */
export async function awaitAnswer<Answer>(work: Promise<Answer>, limit = LIMIT): Promise<Answer> {
  try {
    return await withLimit(work, limit);
  } catch (error) {
    if (isLikelyTransientNetworkError(error)) throw new Error(NO_ANSWER, { cause: error });
    throw isDeadDatabase(error) ? new Error(RESTART, { cause: error }) : error;
  }
}

export const UNHEARD = "No answer: this may have been saved. Look again once the line is back.";

/** The change went out, and no answer came: nobody may be told that it failed, or that all is as it was. */
export class Unheard extends LateError {
  constructor(cause: unknown) {
    super(UNHEARD, { cause });
  }
}

/**
 * For a change that depends on what the cloud has: it is worked out again when somebody else was faster. Needs the
 * connection; what fails for lack of an answer is not made up for later.
 */
export async function changeTogether<Answer>(
  change: (transaction: Transaction) => Promise<Answer>,
  limit?: number,
): Promise<Answer> {
  let isSent = false;
  const run = (work: typeof change) =>
    runTransaction(getCloud().database, async (transaction) => {
      const answer = await work(transaction);
      isSent = true;
      return answer;
    });
  return changeInTime(change, run, limit).catch((error) => {
    throw isSent && messageOf(error) === NO_ANSWER ? new Unheard(error) : error;
  });
}

/** `run` carries out a transaction, by whichever part of the kit. */
export function changeInTime<Tools, Answer>(
  change: (transaction: Tools) => Promise<Answer>,
  run: (work: typeof change) => Promise<Answer>,
  limit = LIMIT,
): Promise<Answer> {
  const givenUpAt = performance.now() + limit;
  const changeUntilThen = async (transaction: Tools) => {
    const answer = await change(transaction);
    // by then the person has been told that it did not work
    if (performance.now() >= givenUpAt) throw new Error(NO_ANSWER);
    return answer;
  };
  // a kit that has given up throws at once, in words of its own
  const work = Promise.resolve().then(() => run(changeUntilThen));
  return awaitAnswer(work, limit);
}

/** In place of the kit's own words for a missing right, which say nothing to an owner. */
export const MAY_NOT_SAVE = "This account may not change it. Sign in as the owner, then save again.";

export const SAVED_LATER = "The cloud does not answer. The change will be saved once the connection is back.";

/** The change is kept on this device, and goes out by itself: no failure. */
export class SavedLater extends LateError {
  constructor() {
    super(SAVED_LATER);
  }
}

/** The kit keeps the change and sends it once the cloud answers. Only then does it turn out whether the cloud takes it. */
export class UnsentWrite extends SavedLater {
  constructor(readonly end: Promise<unknown>) {
    super();
  }
}

/** For staff: what `failed`, and why. What may have been saved, or will be, has not failed. */
export function failureText(error: unknown, failed: string, reason = messageOf(error)): string {
  return error instanceof Unheard || error instanceof SavedLater ? error.message : failed + reason;
}

/** The kit keeps a write that finds no connection, and never ends it. */
export async function awaitWrite(writing: Promise<void>): Promise<void> {
  try {
    await withLimit(writing, LIMIT);
  } catch (error) {
    throw error instanceof LateError ? new UnsentWrite(writing) : error;
  }
}

/** For writes that have begun together, so that a silent cloud gets all of them later. A refusal counts more than silence. */
export async function awaitWrites(writes: readonly Promise<void>[]): Promise<void> {
  const failures = (await Promise.allSettled(writes)).flatMap((end) =>
    end.status === "rejected" ? [end.reason] : [],
  );
  const refusal = failures.find((error) => !(error instanceof UnsentWrite));
  if (refusal) throw refusal;
  if (failures.length > 0) throw new UnsentWrite(Promise.all(failures.map(({ end }: UnsentWrite) => end)));
}

/**
 * Whether every change that any window of the device has made has reached the cloud, after ten seconds at most. The kit may
 * never answer about one that another window made or sent: only the next question finds it gone.
 */
export async function areWritesSaved(): Promise<boolean> {
  const { database } = getCloud();
  for (let question = 0; question < 20; question++) {
    // a kit that has given up fails at once, and nobody would get out of a full device
    const saving = Promise.resolve().then(() => waitForPendingWrites(database));
    const isSaved = await withLimit(saving, LIMIT / 20).then(
      () => true,
      () => false,
    );
    if (isSaved) return true;
  }
  return false;
}
