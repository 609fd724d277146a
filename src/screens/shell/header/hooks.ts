import { createHook } from "../../../base/hook";
import type { DayRange } from "../../../services/frames/messages";

/** What the header opens and other modules of the shell bring along. A control whose hook is empty says so. */
export const openNewOrder = createHook<[]>();
export const openTodaysNet = createHook<[]>();
export const openDatePicker = createHook<[]>();
export const openReports = createHook<[days: DayRange]>();
