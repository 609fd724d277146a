import { type KioskPayment, reasonOf } from "./payments";

/** Whether guests can pay by card at a kiosk. */
export interface KioskHealth {
  /** Card payments, and how many of them went through. */
  tried: number;
  paid: number;
  trouble?: Trouble;
}

/** Since then, more payments come to nothing than go through. */
interface Trouble {
  since: number;
  tried: number;
  lost: number;
  /** Guests who went away without an order. */
  left: number;
  reason: string;
}

/** So many more payments lost than made are no chance: two guests in a row whose cards are declined are. */
const TROUBLE = 3;

/**
 * Of one kiosk, the newest payment first. Trouble began where, from there until now, the lost payments outweigh the others
 * most; one that lies behind has been outweighed since.
 */
export function healthOf(payments: readonly KioskPayment[]): KioskHealth {
  // a guest who tries again shows by the next payment how it went
  const ended = payments.filter(({ outcome }) => outcome !== "active" && outcome !== "retry");
  const isPaid = ({ outcome }: KioskPayment) => outcome === "succeeded";
  let weight = 0;
  let most = 0;
  let count = 0;
  ended.forEach((payment, index) => {
    weight += isPaid(payment) ? -1 : 1;
    if (weight <= most) return;
    most = weight;
    count = index + 1;
  });
  const health = { tried: ended.length, paid: ended.filter(isPaid).length };
  if (most < TROUBLE) return health;
  const since = ended.slice(0, count);
  const lost = since.filter((payment) => !isPaid(payment));
  const trouble = {
    since: since.at(-1)!.startedAt,
    tried: count,
    lost: lost.length,
    left: lost.filter(({ outcome }) => outcome === "home" || outcome === "unknown").length,
    reason: mostFrequent(lost.map(reasonOf).filter((reason) => reason !== "")),
  };
  return { ...health, trouble };
}

function mostFrequent(texts: readonly string[]): string {
  const counts = new Map<string, number>();
  for (const text of texts) counts.set(text, (counts.get(text) ?? 0) + 1);
  return [...counts].sort(([, one], [, other]) => other - one)[0]?.[0] ?? "";
}
