import { paymentLeft } from "./leave";

let taps = 0;
paymentLeft.listen(() => {
  taps++;
});

/**
 * Of several taps on Cash and Card while something is awaited the last one counts: each would take money. None does for
 * somebody who has left meanwhile, as the next guest may stand at the reader. Answers whether this one still counts.
 */
export function countTap(): () => boolean {
  const place = ++taps;
  return () => place === taps;
}
