import { wordOf } from "../../../base/text";
import type { OrderDoc } from "./order-document";

interface Platform {
  /** How a ticket names it. Empty for a service that brings the orders of others. */
  onPaper: string;
  /** Orders with such a source were placed there directly: they are paid and changed there, and no list here shows them. */
  sources: readonly string[];
}

/** Delivery platforms, by the word in which programs name them. */
export const PLATFORMS = {
  doordash: { onPaper: "DoorDash", sources: ["doordash"] },
  grubhub: { onPaper: "Grubhub", sources: ["grubhub"] },
  uber: { onPaper: "Uber Eats", sources: ["uber", "uber-webhook"] },
  orderout: { onPaper: "", sources: [] },
} satisfies Record<string, Platform>;

/** Its guest has paid there, and hears only from there of a change. */
export const PLATFORM_ORDER = "Orders of a delivery platform are changed there.";

/** Holds also while nobody has noted that the guest has paid there. */
export const PLATFORM_MONEY = "The delivery platform takes the money for this order.";

export function isFromPlatform({ source }: Pick<OrderDoc, "source">): boolean {
  return Object.values<Platform>(PLATFORMS).some(({ sources }) => sources.includes(wordOf(source)));
}

/** The first platform that one of the texts names, as a ticket says it. Empty for none. */
export function platformOnPaper(texts: readonly unknown[]): string {
  const known = Object.entries<Platform>(PLATFORMS).filter(([, { onPaper }]) => onPaper !== "");
  for (const text of texts) {
    const word = wordOf(text).replace(/[\s_-]/g, "");
    const found = known.find(([name]) => word.includes(name));
    if (found) return found[1].onPaper;
  }
  return "";
}
