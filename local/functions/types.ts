import type { AnswerOf, FunctionName, RequestOf } from "../../src/services/cloud/rules/functions";
import type { Database, Value } from "../database/types";

/** Who calls: the account of the verified sign-in, with the claims that its token carries. */
export interface Caller {
  uid: string;
  email: string;
  claims: Record<string, unknown>;
  /** The branches that the account may use now, its main one first. A manager's are those of the session. */
  branches: string[];
  /** By branch: whose PIN has lately allowed this sign-in to change employees and roles. */
  staffApprovers?: Record<string, Approver>;
}

/** Who entered a PIN that allows it. */
export interface Approver {
  employeeId: string;
  employeeName: string;
}

export interface FunctionContext {
  database: Database;
  caller: Caller;
  /** The network address of the device that calls. */
  sender?: string;
  settings: CloudSettings;
  now(): number;
}

/** What a deployment sets for the functions. */
export interface CloudSettings {
  /** Opens every gate of a branch that has no active employee with the role boss or admin yet. */
  bootstrapPin: string;
  /** Opens every gate of every branch until the next start, for an owner who has forgotten the only PIN. */
  ownerPin?: string | undefined;
}

/** The fields that a function is told. Whoever calls can have put anything into them. */
export type Sent<Name extends FunctionName> = { [Field in keyof RequestOf<Name>]?: Value };

/** Takes what was sent and gives the answer that screens expect. A refusal is a thrown `Refusal`. */
export type CallableFunction<Name extends FunctionName> = (
  data: Sent<Name>,
  context: FunctionContext,
) => Promise<AnswerOf<Name>> | AnswerOf<Name>;

export type CallableFunctions = { [Name in FunctionName]?: CallableFunction<Name> };

export type RefusalCode =
  | "invalid-argument"
  /** Something came in between: the same can be tried again. */
  | "aborted"
  | "failed-precondition"
  | "not-found"
  | "already-exists"
  | "permission-denied"
  | "resource-exhausted"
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
