import { randomText } from "../../src/base/ids";
import { SERVER_TIME, type Timestamp, type Transaction } from "../database/types";

/** What the security screen lists under "Logs". */
export interface LogEntry {
  type: "pin_check" | "staff_change" | "order_delete" | "order_void" | "order_put_off" | "order_made_cheaper";
  /** Missing where nobody was asked for a PIN. */
  approved?: boolean;
  action: string;
  requestedPermissionKey: string;
  reason: string;
  /** Whose PIN it was. */
  employeeId: string;
  employeeName: string;
  /** Now, without it. */
  createdAt?: Timestamp;
}

export function addLogEntry(
  transaction: Transaction,
  branch: string,
  entry: LogEntry,
  id = randomText(20),
): void {
  transaction.set(`branches/${branch}/securityLogs/${id}`, { createdAt: SERVER_TIME, ...entry });
}
