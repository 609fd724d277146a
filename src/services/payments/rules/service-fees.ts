import { parseMoney, roundToCents } from "../../../base/money";
import { firstText, isRecord, recordOf, textOf } from "../../../base/text";
import { feeAmount, feeBaseOf, readFeeType, serviceFeeCentsOf } from "../../orders/rules/money/fees";
import type { AppliedServiceFee, FeeType, OrderDoc, Tender } from "../../orders/rules/order-document";
import { type Origin, originOf } from "../../orders/rules/origin";

/** A fee that the branch charges on top of orders: on which tenders, and for orders from where. */
export interface ServiceFee {
  id: string;
  enabled: boolean;
  name: string;
  type: FeeType;
  /** Percent of the order with tax, or an amount. */
  value: number;
  applyCard: boolean;
  applyCash: boolean;
  sourceFront: boolean;
  sourceKiosk: boolean;
  sourceOnline: boolean;
}

const SERVICE_FEES_MAX = 3;
export const SERVICE_FEES_DEFAULT_NAMES = ["Service Fee", "Cleaning Fee", "Convenience Fee"];

export function singleFeeFallback(slot: number): ServiceFee {
  return {
    id: `fee_${slot + 1}`,
    enabled: false,
    name: SERVICE_FEES_DEFAULT_NAMES[slot] ?? "",
    type: "percent",
    value: 0,
    applyCard: true,
    applyCash: false,
    sourceFront: true,
    sourceKiosk: false,
    sourceOnline: false,
  };
}

const MOST: Record<FeeType, number> = { percent: 100, fixed: Number.POSITIVE_INFINITY };

export function normalizeServiceFeeConfigShape(stored: unknown, fallback: ServiceFee): ServiceFee {
  const fee = recordOf(stored);
  const flag = (name: keyof ServiceFee) => readSwitch(fee[name]) ?? (fallback[name] as boolean);
  const type = readFeeType(fee.type, "percent");
  const value = Math.max(0, roundToCents(parseMoney(fee.value) ?? 0));
  return {
    id: firstText(fee.id, fallback.id),
    enabled: flag("enabled"),
    name: firstText(textOf(fee.name).slice(0, 60), fallback.name),
    type,
    value: Math.min(MOST[type], value),
    applyCard: flag("applyCard"),
    applyCash: flag("applyCash"),
    sourceFront: flag("sourceFront"),
    sourceKiosk: flag("sourceKiosk"),
    sourceOnline: flag("sourceOnline"),
  };
}

/** Settings that say neither yes nor no leave the default. */
function readSwitch(value: unknown): boolean | undefined {
  const text = String(value).trim().toLowerCase();
  if (["1", "true", "yes", "on"].includes(text)) return true;
  return ["0", "false", "no", "off"].includes(text) ? false : undefined;
}

/** Always the three slots, whatever was stored: a list, a record with the list `fees`, or one fee alone. */
export function normalizeServiceFeesListShape(stored: unknown): ServiceFee[] {
  const list = isRecord(stored) ? (Array.isArray(stored.fees) ? stored.fees : [stored]) : stored;
  const fees: unknown[] = Array.isArray(list) ? list : [];
  return Array.from({ length: SERVICE_FEES_MAX }, (_, slot) =>
    normalizeServiceFeeConfigShape(fees[slot], singleFeeFallback(slot)),
  );
}

/** The fees in the branch's settings; older ones hold the first slot in fields of its own. */
export function readServiceFeesListFromBranchSettings(settings: Record<string, unknown>): ServiceFee[] {
  if (Array.isArray(settings.serviceFees) && settings.serviceFees.length > 0) {
    return normalizeServiceFeesListShape(settings.serviceFees);
  }
  return normalizeServiceFeesListShape([
    {
      enabled: settings.serviceFeeEnabled,
      name: settings.serviceFeeName ?? settings.serviceFeeLabel,
      type: settings.serviceFeeType ?? settings.serviceFeeMode,
      value: settings.serviceFeeValue ?? settings.serviceFeeAmount ?? settings.serviceFeeRate,
      applyCard: settings.serviceFeeApplyCard,
      applyCash: settings.serviceFeeApplyCash,
      sourceFront: settings.serviceFeeSourceFront,
      sourceKiosk: settings.serviceFeeSourceKiosk,
      sourceOnline: settings.serviceFeeSourceOnline,
    },
  ]);
}

type Flag = {
  [Field in keyof ServiceFee]: ServiceFee[Field] extends boolean ? Field : never;
}[keyof ServiceFee];

export const TENDER_FLAGS: Record<Tender, Flag> = { card: "applyCard", cash: "applyCash" };
const ORIGIN_FLAGS: Record<Origin, Flag> = {
  counter: "sourceFront",
  kiosk: "sourceKiosk",
  website: "sourceOnline",
  platform: "sourceOnline",
};

/**
 * The fees that a payment brings along: none once any stand on the order, whatever pays the rest. `base`: of a bill that has
 * further tickets.
 */
export function resolveServiceFeesListForOrder(
  order: OrderDoc,
  tender: Tender,
  configured: ServiceFee[],
  base = feeBaseOf([order]),
): AppliedServiceFee[] {
  if (serviceFeeCentsOf(order) > 0) return [];
  const origin = ORIGIN_FLAGS[originOf(order) ?? "counter"];
  return configured
    .filter((fee) => fee.enabled && fee[TENDER_FLAGS[tender]] && fee[origin])
    .map(({ id, name, type, value }) => ({
      id,
      name,
      type,
      value,
      amount: feeAmount({ type, value }, base),
    }))
    .filter(({ amount }) => amount > 0);
}
