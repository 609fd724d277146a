import {
  type Change,
  type Changes,
  type Database,
  type Fields,
  SERVER_TIME,
  Timestamp,
} from "../database/types";
import type { CallableFunction } from "../functions/types";
import { OWNER } from "./restaurant";

export interface Moment {
  database: Database;
  branch: string;
  /** Milliseconds. */
  at: number;
}

/** Calls a cloud function as the owner did at another time: all that it stores bears that time. */
export async function callAt<Answer>(
  { database, branch, at }: Moment,
  work: CallableFunction,
  data: object,
): Promise<Answer> {
  const answer = await work(data as Fields, {
    database: databaseAt(database, at),
    caller: { uid: OWNER.uid, email: OWNER.email, claims: {}, branches: [branch] },
    settings: { bootstrapPin: "" },
    now: () => at,
  });
  return answer as Answer;
}

function databaseAt(database: Database, at: number): Database {
  const time = Timestamp.fromMillis(at);
  const dated = (change: Change): Change => {
    if (change === SERVER_TIME) return time;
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
