import { isRecord, textOf } from "../../../base/text";

/** The account has no right to it. Asked again, the cloud says the same. */
export function isRefused(error: unknown): boolean {
  if (!isRecord(error)) return false;
  return /(^|\/)permission-denied$/.test(textOf(error.code)) || isRefused(error.cause);
}
