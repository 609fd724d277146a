import { generateDeviceSecret } from "./devices";
import { clearManagerSessionScope, setManagerSessionScope } from "./manager";
import { syncOrderOps } from "./order-ops";
import { orderFunctions } from "./orders";
import { upsertEmployee, verifyEmployeePin } from "./staff";
import type { CallableFunction } from "./types";

/** Every function that screens can call, by its name. */
export const callableFunctions: Record<string, CallableFunction> = {
  clearManagerSessionScope,
  // the older name
  createDeviceSecret: generateDeviceSecret,
  generateDeviceSecret,
  setManagerSessionScope,
  syncOrderOps,
  upsertEmployee,
  verifyEmployeePin,
  ...orderFunctions,
};
