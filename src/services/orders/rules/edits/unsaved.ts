import { moneyText, toCents } from "../../../../base/money";
import { type OrderLine, readLine } from "../items/line";
import { lineTexts } from "../items/line-texts";
import type { OrderItem } from "../order-document";

/** What an order does not take of an edit, as whoever made the edit reads it. */

/** What to say of a line that others have changed as well; nothing when the order has it as it was wanted. */
export function unsavedOf(was: OrderItem, wish?: OrderItem, there?: OrderItem): string[] {
  const [before, wanted, now] = [was, wish, there].map((line) => line && readLine(line));
  const left = unitsOf(now);
  const more = unitsOf(wanted) - unitsOf(before);
  const missing = [
    ...(more > 0 ? [`${more} more`] : []),
    ...(more < 0 && left > 0 ? [`${-more} fewer`] : []),
    ...(wanted && !wanted.voided ? changesOf(before!, wanted, left > 0 ? now! : before!) : []),
  ];
  if (missing.length === 0) return [];
  const fate = left > 0 ? `was changed meanwhile: it is ${left} now` : "was cancelled meanwhile";
  return [`${before!.name} ${fate}. Not saved: ${missing.join(", ")}.`];
}

const unitsOf = (line: OrderLine | undefined) => (!line || line.voided ? 0 : line.quantity);

/** What was changed on each unit of a line, as far as the order does not have it so. */
export function changesOf(before: OrderLine, wanted: OrderLine, now: OrderLine): string[] {
  const [old, said, there] = [before, wanted, now].map((line) =>
    lineTexts(line)
      .filter(({ kind }) => kind !== "name")
      .map(({ text }) => text),
  ) as [string[], string[], string[]];
  const price = toCents(wanted.basePrice);
  const isNewPrice = [before, now].every(({ basePrice }) => toCents(basePrice) !== price);
  return [
    ...said.filter((text) => !old.includes(text) && !there.includes(text)),
    ...old.filter((text) => !said.includes(text) && there.includes(text)).map((text) => `without ${text}`),
    ...(isNewPrice ? [`the price of ${moneyText(price)}`] : []),
  ];
}

/** What somebody wanted of a line that stays as it is: "2 Soup", "no Soup", or which note came back with it. */
export function wishText(wish: OrderItem, there: OrderItem | undefined): string {
  const [wanted, now] = [readLine(wish), there && readLine(there)];
  if (wanted.voided) return `no ${wanted.name}`;
  const changes = now ? changesOf(now, wanted, now).join(", ") : "";
  if (unitsOf(wanted) === unitsOf(now) && changes) return `${changes} on ${wanted.name}`;
  return `${wanted.quantity} ${wanted.name}${changes && ` (${changes})`}`;
}
