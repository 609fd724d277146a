import { createHook } from "../../../base/hook";

/** What the header opens and other modules of the shell bring along. A control whose hook is empty says so. */
export const openNewOrder = createHook<[]>();
export const openTodaysNet = createHook<[]>();
export const openDatePicker = createHook<[]>();
/** In an overlay that loads the address, unless it shows it already. */
export const openReports = createHook<[address: string]>();
