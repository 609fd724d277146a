import type { Database, Fields } from "../database/types";

/** Who calls: the account of the verified sign-in, with the claims that its token carries. */
export interface Caller {
  uid: string;
  email: string;
  claims: Record<string, unknown>;
  /** The branches that the account may use now, its main one first. A manager's are those of the session. */
  branches: string[];
}

export interface FunctionContext {
  database: Database;
  /** Nothing for a call without a sign-in; most functions refuse it by `signedIn`. */
  caller: Caller | undefined;
  settings: CloudSettings;
  now(): number;
}

/** What a deployment sets for the functions. */
export interface CloudSettings {
  /** Opens every gate of a branch that has no active employee with the role boss or admin yet. */
  bootstrapPin: string;
}

/** A callable function: takes the request's data and gives the result. A refusal is a thrown `Refusal`. */
export type CallableFunction = (data: Fields, context: FunctionContext) => Promise<unknown> | unknown;

export type RefusalCode =
  | "invalid-argument"
  | "failed-precondition"
  | "not-found"
  | "already-exists"
  | "permission-denied"
  | "unauthenticated"
  | "internal"
  | "unavailable";

/** The code as the client kit's protocol writes it. */
export function statusOf(code: RefusalCode): string {
  return code.toUpperCase().replaceAll("-", "_");
}

/** A refusal whose message staff can read. */
export class Refusal extends Error {
  constructor(
    readonly code: RefusalCode,
    message: string,
    readonly details?: unknown,
  ) {
    super(message);
  }
}
