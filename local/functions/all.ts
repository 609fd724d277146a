import { reconcileStripeOrder } from "../card-reader/book";
import { createM2ConnectionToken, createM2PaymentIntent } from "../card-reader/terminal";
import { generateDeviceSecret } from "./devices";
import { clearManagerSessionScope, setManagerSessionScope } from "./manager";
import { cloneViewMenu } from "./menus";
import { syncOrderOps } from "./order-ops";
import { orderFunctions } from "./orders";
import { createPayout } from "./payouts";
import { generateOnlineOrderToken, setOnlineDomainMapping } from "./platforms/online-ordering";
import { orderOutFunctions } from "./platforms/order-out";
import { uberFunctions } from "./platforms/uber";
import { enqueueOrderPrintJob } from "./print-jobs";
import { endStaffChanges, logPinApproval, upsertEmployee, verifyEmployeePin } from "./staff";
import type { CallableFunctions } from "./types";

/** Every function that screens can call, by its name. */
export const callableFunctions: CallableFunctions = {
  clearManagerSessionScope,
  cloneViewMenu,
  createM2ConnectionToken,
  createM2PaymentIntent,
  createPayout,
  // the older name
  createDeviceSecret: generateDeviceSecret,
  endStaffChanges,
  enqueueOrderPrintJob,
  generateDeviceSecret,
  generateOnlineOrderToken,
  logPinApproval,
  reconcileStripeOrder,
  setManagerSessionScope,
  setOnlineDomainMapping,
  syncOrderOps,
  upsertEmployee,
  verifyEmployeePin,
  ...orderFunctions,
  ...orderOutFunctions,
  ...uberFunctions,
};
