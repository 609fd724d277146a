/** Why a request is not carried out, in the words and numbers that the client kit tells apart. */
export const STATUS_CODES = {
  UNKNOWN: 2,
  INVALID_ARGUMENT: 3,
  NOT_FOUND: 5,
  ALREADY_EXISTS: 6,
  PERMISSION_DENIED: 7,
  FAILED_PRECONDITION: 9,
  UNIMPLEMENTED: 12,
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
