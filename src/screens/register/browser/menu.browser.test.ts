/*
 * Sells a burger that stands in two categories through the real menu code and checks what the
 * register is told of the cart. The menu is stored before startBrowser runs, so its first read
 * finds it. Each case then begins a cart with hearRegister, taps cards, and looks at the last cart
 * that was told.
 */
import { expect, test } from "vitest";
import { entries, saveBranchSettings } from "../../../services/cloud/branch-settings";
import { signInForTest } from "../../../services/cloud/test-cloud";
import type { KioskCart } from "../../../services/frames/messages";
import { keepViewConfig } from "../../../services/menu/configs";
import { isOutOfStock } from "../../../services/menu/out-of-stock";
import { keepQuickMenu } from "../../../services/menu/quick-menu";
import { hearRegister, startBrowser, tap } from "./menu";

test("a dish of two categories is asked for what belongs to the one in which it was sold", async () => {
  const { uid, branch } = await signInForTest();
  localStorage.setItem("restaurantUid", uid);
  localStorage.setItem("restaurantBranch", branch);
  const under = { level: "level1", parentLevel: "category" } as const;
  const sauce = { ...under, id: "sauce", level: "level2", parentId: "burgers" } as const;
  await keepQuickMenu(
    { branch, viewId: "main" },
    {
      items: [
        { id: "burgers", level: "category" },
        { id: "lunch", level: "category" },
        { ...under, id: "burger", parentIds: ["burgers", "lunch"], behavior: "ADD_TO_CART_DIRECT", price: 5 },
        { ...under, id: "tea", parentIds: ["lunch"], behavior: "ADD_TO_CART_DIRECT", price: 2 },
        { id: "large", level: "level2", parentLevel: "level1", parentIds: ["burger"], price: 1 },
      ],
      customizations: [{ ...sauce, options: [{ label: "Mayo" }], rules: { minNumber: 1 } }],
    },
  );
  let cart: KioskCart | undefined;
  startBrowser(
    (_, said) => {
      cart = said;
    },
    () => {},
  );
  const sellIn = (category: string) => {
    // Only a nonce other than the current one empties the cart. The later second "lunch" still
    // begins anew, because "burgers" came between.
    hearRegister("register:reset", { __nonce: category });
    for (const id of [category, "burger"]) tap({ id });
    // the next guest looks at something else
    tap({ id: "burgers" });
    return cart?.unfinished?.text;
  };
  expect(sellIn("lunch")).toBeUndefined();
  expect(sellIn("burgers")).toBe("Please select at least 1 option(s) for: sauce");

  // a star on the level of the sizes, and another till has marked the tea
  const view = { branch, viewId: "main", exists: true, m2RequiredLevels: ["level2"], savedAt: Date.now() };
  // The required levels are looked up again at each change of the cart, so this config counts
  // without a new start. The burger has the size "large" on level2, and none was picked.
  keepViewConfig(view, "refresh");
  expect(sellIn("lunch")).toBe("Required: level2");
  hearRegister("register:reset", { __nonce: "next" });
  for (const id of ["lunch", "tea"]) tap({ id });
  const tea = { id: "tea", active: true };
  await saveBranchSettings(branch, { outOfStockByItem: entries({ tea }) });
  // The mark comes back by way of the stock that startBrowser follows, so the test has to wait for
  // it.
  await expect.poll(() => isOutOfStock({ kind: "item", id: "tea", title: "tea" })).toBe(true);
  const lineId = String(cart?.cart[0]?.lineId);
  // One more of a line asks for its stock first. The tea is out, so the quantity stays 1, and in a
  // new cart its tap adds no line.
  hearRegister("register:changeLine", { lineId, by: 1 });
  expect(cart?.cart).toMatchObject([{ quantity: 1 }]);
  hearRegister("register:reset", { __nonce: "last" });
  for (const id of ["lunch", "tea"]) tap({ id });
  expect(cart?.cart).toEqual([]);
});
