import type { WeeklySchedule } from "../../../../services/channels/rules/opening-hours";

/** What one save of online ordering covers. */
export interface OnlineValues extends WeeklySchedule {
  paymentLink: string;
  hasDelivery: boolean;
  address: string;
  posId: string;
  menuId: string;
}
