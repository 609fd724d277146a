/** No screen has a button "Refund", so whoever looks for one is told where to go. */
export const HOW_TO_REFUND =
  "Note cash that you give back as a Payout (the board's Settings), with the order's number.";

/** Why an order on which money was taken refuses a change. */
export const PAID_ORDER_MESSAGES = {
  cancel: `This order is already paid, so it cannot be cancelled. Please use Refund if the payment needs to be reversed. ${HOW_TO_REFUND}`,
  cancelOnBoard:
    "This order is already paid, but the kitchen has not begun: the board can still void it, or take dishes off.",
  // the kitchen had begun before the order got its time, and keeps to its dishes
  voidOnBoard: "This order is already paid, and was moved to a later time: the board can still void it.",
  itemDelete:
    "This order is already paid, so original items are locked. Add new items as separate lines on this ticket.",
  kitchen: "This order is already paid and does not need to be sent again.",
  quantity:
    "This order is already paid, so original item quantities are locked. Add the extra quantity as a new line.",
};

export class PaidOrderError extends Error {
  override name = "PaidOrderError";

  constructor(change: keyof typeof PAID_ORDER_MESSAGES) {
    super(PAID_ORDER_MESSAGES[change]);
  }
}
