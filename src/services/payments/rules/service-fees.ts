import { parseMoney, roundToCents } from "../../../base/money";
import { firstText, isRecord, recordOf, textOf, wordOf } from "../../../base/text";
import { extractOrderServiceFeesArray } from "../../orders/rules/money/fees";
import type { AppliedServiceFee, FeeType, OrderDoc } from "../../orders/rules/order-document";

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

export type FeeSource = "front" | "kiosk" | "online";

/** A fee as one order owes it for one way to pay. */
export interface ResolvedServiceFee extends AppliedServiceFee {
  applies: true;
  /** It stands on the order; otherwise the next payment adds it. */
  alreadyApplied: boolean;
  source: FeeSource;
  method: string;
}

export interface ServiceFeeSummary {
  applies: boolean;
  alreadyApplied: boolean;
  amount: number;
  name: string;
  type: FeeType;
  value: number;
  source: FeeSource;
  method: string;
  fees: ResolvedServiceFee[];
}

export const SERVICE_FEES_MAX = 3;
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

export function normalizeServiceFeeConfigShape(stored: unknown, fallback: ServiceFee): ServiceFee {
  const fee = recordOf(stored);
  const flag = (name: keyof ServiceFee) => readSwitch(fee[name]) ?? (fallback[name] as boolean);
  const type = wordOf(fee.type) === "fixed" ? "fixed" : "percent";
  const value = Math.max(0, roundToCents(parseMoney(fee.value) ?? 0));
  return {
    id: firstText(fee.id, fallback.id),
    enabled: flag("enabled"),
    name: firstText(textOf(fee.name).slice(0, 60), fallback.name),
    type,
    value: type === "percent" ? Math.min(100, value) : value,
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

/** The order's own source; drafts and local rows carry it deeper. */
export function getOrderSourceForServiceFee(order: OrderDoc): string {
  const { metadata, localSnapshot } = order as Record<string, unknown>;
  return firstText(
    order.source,
    order.orderSource,
    isRecord(metadata) ? metadata.source : "",
    isRecord(localSnapshot) ? localSnapshot.source : "",
  );
}

export function normalizeOrderSourceForServiceFee(source: string): FeeSource {
  const text = source.toLowerCase();
  if (/online|doordash|uber|grubhub|orderout/.test(text)) return "online";
  return text.includes("kiosk") ? "kiosk" : "front";
}

/**
 * The fees an order owes when it is paid this way. Once any stand on the order they are its only ones, whatever
 * pays the rest. Percentages are taken of the order with tax, each on the same base.
 */
export function resolveServiceFeesListForOrder(
  order: OrderDoc,
  method: string,
  configured: ServiceFee[],
): ResolvedServiceFee[] {
  const source = normalizeOrderSourceForServiceFee(getOrderSourceForServiceFee(order));
  const tender = wordOf(method);
  const applied = extractOrderServiceFeesArray(order);
  if (applied.length > 0) {
    const paidBy = firstText(tender, order.paymentType).toLowerCase();
    return applied.map((fee) => ({ ...fee, applies: true, alreadyApplied: true, source, method: paidBy }));
  }
  const base = Math.max(0, roundToCents((parseMoney(order.subtotal) ?? 0) + (parseMoney(order.tax) ?? 0)));
  return configured
    .filter((fee) => fee.enabled && isForTender(fee, tender) && isForSource(fee, source))
    .map(({ id, name, type, value }) => {
      const amount = roundToCents(type === "fixed" ? value : (base * value) / 100);
      return {
        id,
        name,
        type,
        value,
        amount,
        applies: true as const,
        alreadyApplied: false,
        source,
        method: tender,
      };
    })
    .filter((fee) => fee.amount > 0);
}

function isForTender(fee: ServiceFee, tender: string): boolean {
  return (tender === "card" && fee.applyCard) || (tender === "cash" && fee.applyCash);
}

function isForSource(fee: ServiceFee, source: FeeSource): boolean {
  return { front: fee.sourceFront, kiosk: fee.sourceKiosk, online: fee.sourceOnline }[source];
}

/** The order's fees for a way to pay, folded into one line. */
export function resolveServiceFeeForOrder(
  order: OrderDoc,
  method: string,
  configured: ServiceFee[],
): ServiceFeeSummary {
  const fees = resolveServiceFeesListForOrder(order, method, configured);
  const [first] = fees;
  return {
    applies: first !== undefined,
    alreadyApplied: first?.alreadyApplied ?? false,
    amount: roundToCents(fees.reduce((sum, fee) => sum + fee.amount, 0)),
    name: first?.name ?? "Service Fee",
    type: first?.type ?? "percent",
    value: first?.value ?? 0,
    source: first?.source ?? normalizeOrderSourceForServiceFee(getOrderSourceForServiceFee(order)),
    method: first?.method ?? wordOf(method),
    fees,
  };
}
