import type { ServiceFee } from "./service-fees";

/** What a fee does, in words for whoever sets it. */
export function feeText(fee: ServiceFee): string {
  if (!fee.enabled) return "Disabled.";
  if (sourcesOf(fee).length === 0) return "Select at least one source (front/kiosk/online).";
  if (tendersOf(fee).length === 0) return "Select at least one payment method (card/cash).";
  if (fee.value <= 0) return "Enter a fee value greater than 0.";
  return `${fee.name}: ${valueText(fee)} on ${tendersOf(fee).join(" + ")} (${sourcesOf(fee).join(" / ")}).`;
}

/** All that are charged, a line each. */
export function feesText(fees: readonly ServiceFee[]): string {
  const charged = fees.filter(
    (fee) => fee.enabled && fee.value > 0 && sourcesOf(fee).length > 0 && tendersOf(fee).length > 0,
  );
  const lines = charged.map(
    (fee) => `• ${fee.name}: ${valueText(fee)} on ${tendersOf(fee).join("+")} (${sourcesOf(fee).join("/")})`,
  );
  return lines.join("\n") || "No fees active.";
}

const valueText = ({ type, value }: ServiceFee) =>
  type === "fixed" ? `$${value.toFixed(2)}` : `${value.toFixed(2)}%`;

const tendersOf = ({ applyCard, applyCash }: ServiceFee) => [
  ...(applyCard ? ["card"] : []),
  ...(applyCash ? ["cash"] : []),
];

const sourcesOf = ({ sourceFront, sourceKiosk, sourceOnline }: ServiceFee) => [
  ...(sourceFront ? ["front"] : []),
  ...(sourceKiosk ? ["kiosk"] : []),
  ...(sourceOnline ? ["online"] : []),
];
