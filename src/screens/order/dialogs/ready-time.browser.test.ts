/*
 * Taps the lead time chips of the dialog and reads the order's details after each step, through a
 * new order, a cleared one and an opened one.
 */
import { expect, test } from "vitest";
import { HOUR } from "../../../base/time";
import { changedDetails } from "../../../services/orders/rules/edits/details";
import { detailsNow } from "../session/details";
import { clearOrder } from "../session/leave";
import { openOrder } from "../session/open";
import { change, getState } from "../state";
import { openReadyTime } from "./ready-time";

test("the kitchen's time for a party goes with that order to another hour, and holds for no other one", () => {
  clearOrder();
  openReadyTime();
  const leadAfter = (chip: string) => {
    const chips = [...document.querySelectorAll<HTMLElement>("#rtLeadTimeList button")];
    chips.find(({ textContent }) => textContent === chip)!.click();
    return detailsNow().kitchenLeadTimeMin;
  };
  expect(["45 min", "2 hour"].map(leadAfter)).toEqual([45, 120]);
  clearOrder();
  // The 120 went with the order that was cleared.
  expect(detailsNow().kitchenLeadTimeMin).toBe(45);
  const scheduledFor = Date.now() + 5 * HOUR;
  openOrder({ id: "K1", scheduledFor, kitchenLeadTimeMin: 120 }, { nonce: "edit", mode: "edit" });
  change({ readyAt: scheduledFor + HOUR });
  // Only the hour was changed, yet the 120 is listed beside it although it equals what the order
  // came with: a changed time takes its lead time along.
  expect(changedDetails(getState().session.startDetails!, detailsNow())).toEqual({
    scheduledFor: scheduledFor + HOUR,
    kitchenLeadTimeMin: 120,
  });
});
