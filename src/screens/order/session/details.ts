import { currentTime } from "../../../base/clock";
import { startOfDay } from "../../../base/time";
import { getKitchenLeadTime } from "../../../services/orders/ready-time";
import { customerFields, validateCustomerOrderInfo } from "../../../services/orders/rules/customer-info";
import type { OrderDetails } from "../../../services/orders/rules/edits/details";
import { change, getState } from "../state";

/**
 * A new order that was left open over night has no ready time any more: it would be due yesterday, and stand on no board. One
 * that is changed keeps its own.
 */
export function getReadyAt(): number | undefined {
  const { readyAt, session } = getState();
  const isOver = session.mode === "new" && readyAt !== undefined && readyAt < startOfDay(currentTime());
  return isOver ? undefined : readyAt;
}

export const getLeadMinutes = (): number => getState().leadMinutes ?? getKitchenLeadTime();

/** All that is said here of the order besides its lines. */
export function detailsNow(): Required<OrderDetails> {
  const { guest, readyAt, discount, isTaxExempt } = getState();
  return {
    ...customerFields(guest),
    scheduledFor: readyAt ?? null,
    kitchenLeadTimeMin: getLeadMinutes(),
    taxExempt: isTaxExempt,
    discountType: discount?.type ?? null,
    discountValue: discount?.value ?? 0,
  };
}

/**
 * What has to be said of the guest before the order can be taken. One that is changed has what its own way of ordering
 * asked for: a delivery platform names no phone and no address.
 */
export function findMissingGuestInfo(): string | undefined {
  const { guest, session } = getState();
  const said = Object.entries(customerFields(guest));
  const isAsItWas = said.every(
    ([field, value]) => session.startDetails?.[field as keyof OrderDetails] === value,
  );
  return session.mode !== "new" && isAsItWas ? undefined : validateCustomerOrderInfo(guest);
}

/** The order is on screen as it was opened: what differs from now on was changed here. */
export function noteStart(startDetails: OrderDetails = detailsNow()): void {
  change({ session: { ...getState().session, startDetails } });
}
