/*
 * Runs a cloud function within this process as if it were another moment. `callAt` gives the
 * function a clock that stands at that moment and a database wrapped by `databaseAt`, which puts
 * the same moment wherever a transaction would store the server's time.
 */
import type { AnswerOf, FunctionName } from "../../src/services/cloud/rules/functions";
import { type Change, type Changes, type Database, SERVER_TIME, Timestamp } from "../database/types";
import type { CallableFunction, Sent } from "../functions/types";
import { OWNER } from "./restaurant";

interface Moment {
  database: Database;
  branch: string;
  /** Milliseconds. */
  at: number;
}

/** Calls a cloud function as the owner did at another time: all that it stores bears that time. */
export async function callAt<Name extends FunctionName>(
  { database, branch, at }: Moment,
  work: CallableFunction<Name>,
  request: object,
): Promise<AnswerOf<Name>> {
  return work(request as Sent<Name>, {
    database: databaseAt(database, at),
    caller: { uid: OWNER.uid, email: OWNER.email, claims: {}, branches: [branch] },
    settings: { bootstrapPin: "" },
    // Gives the same moment however often it is asked, so it agrees with the times put into the
    // writes.
    now: () => at,
  });
}

/**
 * Only writes within a transaction are dated; the rest is taken over by the spread, which copies
 * own properties, so `database` must not keep its methods on a prototype.
 */
function databaseAt(database: Database, at: number): Database {
  const time = Timestamp.fromMillis(at);
  const dated = (change: Change): Change => {
    if (change === SERVER_TIME) return time;
    // Other objects, such as a `Timestamp` or an array, pass as they are: rebuilt from their
    // entries they would lose their prototype.
    const isRecord =
      typeof change === "object" && change !== null && Object.getPrototypeOf(change) === Object.prototype;
    return isRecord ? datedFields(change as Changes) : change;
  };
  const datedFields = (fields: Changes): Changes =>
    Object.fromEntries(Object.entries(fields).map(([name, change]) => [name, dated(change)]));

  return {
    ...database,
    transaction: (work) =>
      database.transaction((transaction) =>
        work({
          ...transaction,
          set: (path, fields) => transaction.set(path, datedFields(fields)),
          merge: (path, fields) => transaction.merge(path, datedFields(fields)),
          update: (path, fields) => transaction.update(path, datedFields(fields)),
        }),
      ),
  };
}
