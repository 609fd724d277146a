import { messageOf, textOf } from "../../base/text";
import { readTime } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import { forgetPin, type KnownPin, listKeptPins } from "./device-pins";

/**
 * Forgets the PINs of employees who were switched off, or got another role or PIN, at another computer: in an outage this
 * device would go on opening for them. Without an answer all stays. Says whether it has forgotten any. The cloud has just
 * accepted the PIN given here: it is forgotten, too, if its employee had another role when the device came to know it.
 */
export async function forgetOutdatedPins(accepted?: KnownPin): Promise<boolean> {
  const isCurrent = ({ pinMark, employee }: KnownPin) =>
    pinMark === accepted?.pinMark && employee.roleId === accepted.employee.roleId;
  const kept = listKeptPins().filter((known) => !isCurrent(known));
  if (kept.length === 0) return false;
  try {
    const { readRecord } = await import("../cloud/records");
    const { path } = branchCollection("employees");
    const ids = [...new Set(kept.map(({ employee }) => employee.id))];
    const records = await Promise.all(ids.map((id) => readRecord(`${path}/${id}`)));
    const outdated = kept.filter((known) => isOutdated(known, records[ids.indexOf(known.employee.id)]));
    for (const { employee, pinMark } of outdated) await forgetPin(employee.id, pinMark);
    return outdated.length > 0;
  } catch (error) {
    console.warn("[PERM] The employees whose PINs are kept here cannot be read:", messageOf(error));
    return false;
  }
}

function isOutdated({ employee, pinSetAt = 0 }: KnownPin, record?: Record<string, unknown>): boolean {
  if (!record || record.isActive === false || textOf(record.roleId) !== employee.roleId) return true;
  // a record's time can be finer than the whole milliseconds that came with the PIN
  return Math.floor(readTime(record.pinSetAt) ?? 0) > pinSetAt;
}
