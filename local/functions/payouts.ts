import { firstText, textOf } from "../../src/base/text";
import { readTime } from "../../src/base/time";
import { begunAt } from "../../src/services/orders/rules/order-row";
import { isKiosk } from "../access/rules";
import { SERVER_TIME, Timestamp } from "../database/types";
import { branchOf } from "./caller";
import { mayDo } from "./employees";
import { readAmount } from "./orders/amounts";
import { readId } from "./orders/store";
import { nameByMark, verifyEmployeePin } from "./staff";
import { type CallableFunction, type FunctionContext, Refusal } from "./types";

/** Cash taken out of a drawer. A till repeats what it has heard no answer to, and then it is recorded once. */
export const createPayout: CallableFunction<"createPayout"> = async (data, context) => {
  const branch = branchOf(data, context);
  if (isKiosk(context.caller)) {
    throw new Refusal("failed-precondition", "Cash is taken out at another device, not at a kiosk.");
  }
  const amount = readAmount(data.amount, "amount") ?? 0;
  if (amount <= 0) throw new Refusal("invalid-argument", "A payout is more than $0.00.");
  const key = readId(data.idempotencyKey);
  if (key === "") throw new Refusal("invalid-argument", "The payout has no key.");
  const path = `branches/${branch}/payouts/${key}`;
  if (context.database.get(path)) return { success: true };
  const employee = await payee(data, branch, context);
  // what waited for the network was taken before, and a device's clock may be wrong
  const createdAt = Timestamp.fromMillis(begunAt(readTime(data.takenAt), context.now()));
  await context.database.transaction((transaction) => {
    if (transaction.get(path)) return;
    transaction.set(path, {
      amount,
      note: textOf(data.note),
      deviceId: textOf(data.deviceId),
      createdBy: employee.name,
      employeeId: employee.id,
      createdAt,
      updatedAt: SERVER_TIME,
    });
  });
  return { success: true };
};

/** By the PIN, where one is sent. What has waited in a till's queue comes with the mark of the PIN that the till checked. */
async function payee(
  data: Parameters<typeof createPayout>[0],
  branch: string,
  context: FunctionContext,
): Promise<{ id: string; name: string }> {
  const pin = textOf(data.employeePin);
  if (pin === "") {
    const id = textOf(data.employeeId);
    const said = firstText(data.employeeName, id, context.caller.email);
    const shown = { id, pinMark: textOf(data.pinMark), permission: "payOut", said };
    return { id, name: (await nameByMark(branch, shown, context)).name };
  }
  const { valid, error, employeeId, employeeName, roleId } = await verifyEmployeePin(
    { pin, branchCode: branch },
    context,
  );
  if (!valid) throw new Refusal("failed-precondition", error || "Invalid PIN.");
  if (!mayDo(context.database, branch, textOf(roleId), "payOut")) {
    throw new Refusal("failed-precondition", "This employee may not take cash out.");
  }
  return { id: textOf(employeeId), name: firstText(employeeName, employeeId) };
}
