import { OrderStore } from "./order-store";
import {
  makeCashOpId,
  makeClientOpId,
  makeLifecycleOpId,
  makeStripeCardOpId,
  makeVoidOpId,
} from "./rules/op-ids";
import { normalizeOp, OP_TYPES, validateOp } from "./rules/operations";
import { reduce, replay } from "./rules/reduce";
import { derivePaymentState, emptySnapshot, toLineSnapshot } from "./rules/snapshot";
import { toFiniteNumber } from "./rules/values";
import { EventOrderSyncEngine } from "./sync-engine";

/** The ledger as a technician finds it on the shell's window. Modules import what they need from its files. */
export const ZelEventSourcing = {
  OP_TYPES,
  normalizeOp,
  validateOp,
  emptySnapshot,
  toLineSnapshot,
  derivePaymentState,
  makeClientOpId,
  makeStripeCardOpId,
  makeCashOpId,
  makeLifecycleOpId,
  makeVoidOpId,
  OrderStore,
  EventOrderSyncEngine,
  reduce,
  replay,
  currency: { toFiniteNumber },
};
