import { messageOf } from "../../src/base/text";
import { Unreadable } from "../http";

/** Why a request is not carried out, in the words and numbers that the client kit tells apart. */
const STATUS_CODES = {
  INVALID_ARGUMENT: 3,
  NOT_FOUND: 5,
  ALREADY_EXISTS: 6,
  PERMISSION_DENIED: 7,
  FAILED_PRECONDITION: 9,
  UNIMPLEMENTED: 12,
  INTERNAL: 13,
  UNAUTHENTICATED: 16,
} as const;

export type Status = keyof typeof STATUS_CODES;

export class DatabaseRefusal extends Error {
  constructor(
    readonly status: Status,
    message: string,
  ) {
    super(message);
  }
}

export function permissionDenied(): DatabaseRefusal {
  return new DatabaseRefusal("PERMISSION_DENIED", "Missing or insufficient permissions.");
}

/** The error as the client kit reads it. One that nobody foresaw makes the client try again later. */
export function errorOf(error: unknown): { code: number; status: Status; message: string } {
  const status = error instanceof DatabaseRefusal ? error.status : "INTERNAL";
  if (status === "INTERNAL" && !(error instanceof Unreadable))
    console.error("[LOCAL CLOUD] The database failed:", error);
  return { code: STATUS_CODES[status], status, message: messageOf(error) };
}
