/*
 * Puts service fees into words, for whoever sets them and for guests. The texts share one reading
 * of a fee's value, tenders and sources, and the lists leave out a fee that would not be charged.
 */
import { moneyText, toCents } from "../../../base/money";
import type { FeeType, Tender } from "../../orders/rules/order-document";
import { type ServiceFee, TENDER_FLAGS } from "./service-fees";

/** What a fee does, in words for whoever sets it. */
export function feeText(fee: ServiceFee): string {
  // The first obstacle is the one told, so a fee that is off reads "Disabled." even when its value
  // is 0 as well.
  if (!fee.enabled) return "Disabled.";
  if (sourcesOf(fee).length === 0) return "Select at least one source (front/kiosk/online).";
  if (tendersOf(fee).length === 0) return "Select at least one payment method (card/cash).";
  if (fee.value <= 0) return "Enter a fee value greater than 0.";
  return `${fee.name}: ${valueText(fee)} on ${tendersOf(fee).join(" + ")} (${sourcesOf(fee).join(" / ")}).`;
}

/**
 * These are the same four conditions that `feeText` goes through; a change to one has to be made
 * in both, or a fee described as active would be missing from the lists.
 */
const isCharged = (fee: ServiceFee) =>
  fee.enabled && fee.value > 0 && sourcesOf(fee).length > 0 && tendersOf(fee).length > 0;

/** All that are charged, a line each. */
export function feesText(fees: readonly ServiceFee[]): string {
  const lines = fees
    .filter(isCharged)
    .map(
      (fee) =>
        `• ${fee.name}: ${valueText(fee)} on ${tendersOf(fee).join("+")} (${sourcesOf(fee).join("/")})`,
    );
  return lines.join("\n") || "No fees active.";
}

/** For a guest, before he orders: "Online fee: $0.50 on card." Empty for none. */
export function guestFeesText(fees: readonly ServiceFee[], source: "sourceFront" | "sourceOnline"): string {
  return fees
    .filter((fee) => isCharged(fee) && fee[source])
    .map((fee) => `${fee.name}: ${valueText(fee)} on ${tendersOf(fee).join(" and ")}.`)
    .join(" ");
}

const VALUE_TEXTS: Record<FeeType, (value: number) => string> = {
  // A percentage is shown as it is set, so 3.5 gives "3.50%"; a fixed fee is an amount of money
  // and goes through cents.
  percent: (value) => `${value.toFixed(2)}%`,
  fixed: (value) => moneyText(toCents(value)),
};
const valueText = ({ type, value }: ServiceFee) => VALUE_TEXTS[type](value);

/**
 * The tenders come in the order of the keys of `TENDER_FLAGS`, which is the order in the texts.
 */
const tendersOf = (fee: ServiceFee) =>
  (Object.keys(TENDER_FLAGS) as Tender[]).filter((tender) => fee[TENDER_FLAGS[tender]]);

const sourcesOf = ({ sourceFront, sourceKiosk, sourceOnline }: ServiceFee) => [
  ...(sourceFront ? ["front"] : []),
  ...(sourceKiosk ? ["kiosk"] : []),
  ...(sourceOnline ? ["online"] : []),
];
