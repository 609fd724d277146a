/*
 * Takes the cloud's stock and prices as the reference: its stock is held against the marks that
 * staff set, then each till's offer against the cloud. The clock is not turned here, so whatever
 * is still under way to a till has to arrive before the call.
 */
import { toCents } from "../../../src/base/money";
import { findMark, readStockMarks } from "../../../src/services/menu/rules/stock/out-of-stock";
import { BRANCH } from "../cloud/cloud";
import type { Run } from "../day";
import { MENU } from "../shop";
import { tillsOf } from "./words";

/** Every till sells what there is, at the price that the cloud has by now. */
export function checkMenu({ shop, marks }: Run): void {
  const find = (collection: string, id: string) =>
    shop.cloud.find({ collection: `branches/${BRANCH}/${collection}`, id })[0]!.fields;
  const now = shop.clock.now();
  const stock = readStockMarks(find("settings", "config"), now);
  for (const dish of MENU.keys()) {
    const isOut = findMark(stock, { kind: "item", id: dish, title: dish }, now) !== undefined;
    // of several tills any may be last
    const given = marks.filter((mark) => mark.dish === dish);
    const isOneTill = new Set(given.map(({ till }) => till.device)).size === 1;
    const last = isOneTill ? given.findLastIndex(({ isDone }) => isDone) : -1;
    // Marks "out" (done) and then "in" (not done) give `last` 0, and either state passes, as the
    // second may have arrived unanswered.
    const isExpected = given.slice(Math.max(0, last)).some((mark) => mark.isOut === isOut);
    // With `last` at -1 a dish in stock passes, and one that is out needs some mark saying so.
    if (!isExpected && (last >= 0 || isOut)) shop.fault("the cloud", `has the wrong stock of ${dish}`);

    // Undefined means not for sale, which `found` equals only if the tap gives undefined too.
    const price = isOut
      ? undefined
      : toCents(Number(find("views/main/menu/menustate/m2QuickItems", dish).price));
    for (const { device, counter } of tillsOf(shop)) {
      const sold = counter.tapDish(dish);
      const found = sold && toCents(sold.basePrice ?? 0);
      if (found !== price) shop.fault(device.name, `sells ${dish} for ${found}, and the cloud for ${price}`);
    }
  }
}
