/*
 * Pins what `validateOp` accepts, the exact text of its errors, and how `normalizeOp` reads loose
 * input. Both tests lay their case over one envelope that is complete but for type and payload.
 */
import { expect, test } from "vitest";
import { normalizeOp, validateOp } from "./operations";

const envelope = { opId: "op_1", orderId: "loc_1", branchCode: "MAIN", deviceId: "till", emittedAt: 5 };

// An expected `undefined` means that the operation is valid. A null amount reads as 0, which fails
// for `emittedAt` but passes for `totalCents`, while a missing total fails. `toString` is there
// because a lookup that sees inherited names would take it for a type. With an empty discount type
// the value is not looked at, so -5 passes.
test.each([
  [{ type: "ADD_ITEM", opId: " " }, "opId is required"],
  [{}, "type is required"],
  [{ type: "create_order" }, "unknown op type: create_order"],
  [{ type: "toString" }, "unknown op type: toString"],
  [{ type: "MARK_READY", deviceId: null }, "deviceId is required"],
  [{ type: "MARK_READY", emittedAt: null }, "emittedAt must be a positive timestamp"],
  [{ type: "MARK_READY", payload: { reason: "more" } }, undefined],
  [{ type: "CREATE_ORDER" }, "CREATE_ORDER requires non-negative payload.totalCents"],
  [{ type: "CREATE_ORDER", payload: { totalCents: null } }, undefined],
  [{ type: "ADD_ITEM", payload: [1] }, "ADD_ITEM requires payload.lineId"],
  [
    { type: "ADD_ITEM", payload: { lineId: "a", name: "Soup", quantity: 0 } },
    "ADD_ITEM requires payload.quantity > 0",
  ],
  [{ type: "RECORD_CASH_PAYMENT" }, "RECORD_CASH_PAYMENT requires payload.amountReceivedCents > 0"],
  [
    { type: "APPLY_SERVICE_FEE", payload: { serviceFeeCents: -1 } },
    "APPLY_SERVICE_FEE requires non-negative payload.serviceFeeCents",
  ],
  [
    { type: "APPLY_DISCOUNT", payload: { discountType: "half", discountValue: 10 } },
    'APPLY_DISCOUNT discountType must be "percent", "cash", or empty to clear',
  ],
  [
    { type: "APPLY_DISCOUNT", payload: { discountType: "PERCENT" } },
    "APPLY_DISCOUNT requires non-negative payload.discountValue",
  ],
  [{ type: "APPLY_DISCOUNT", payload: { discountType: "", discountValue: -5 } }, undefined],
])("%j: %s", (raw, error) => {
  const result = validateOp({ ...envelope, ...raw });
  expect(result.ok ? undefined : result.error).toBe(error);
});

test("an operation is read by its eight fields, whatever else it carries", () => {
  const raw = {
    ...envelope,
    type: " MARK_DONE ",
    localSeq: 2.5,
    emittedAt: undefined,
    payload: null,
    _id: 1,
  };
  // The 77 stands in for the clock because `emittedAt` is undefined; a null would not fall back to
  // it. The sequence 2.5 rounds to 3, a null payload becomes an empty object, and `_id` is
  // dropped.
  expect(normalizeOp(raw, 77)).toEqual({
    ...envelope,
    type: "MARK_DONE",
    localSeq: 3,
    emittedAt: 77,
    payload: {},
  });
});
