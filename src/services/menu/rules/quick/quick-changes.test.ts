/*
 * Checks that the edits two people make to one menu merge. What `mine` changed against the common
 * start is laid over `theirs`, and the result must equal `both`; laying it over twice, or over the
 * start itself, must hold too.
 */
import { expect, test } from "vitest";
import { type QuickRecords, quickChangesOf, withQuickChanges } from "./quick-changes";

const option = (id: string, price: number) => ({ id, label: id, price });
const menu = (burger: object | undefined, options: object[] = [option("s", 0), option("l", 2)]) =>
  ({
    items: burger
      ? [{ id: "burger", level: "level1", price: 8, extraPrinterRoutes: ["grill"], ...burger }]
      : [],
    customizations: [{ id: "cus_size", level: "level2", options }],
  }) as QuickRecords;
/**
 * Each call of `menu` builds new objects, so a record left alone is recognised here by its fields,
 * not by being the same object.
 */
const before = menu({});

/** What one person makes of the menu while another has made something else of it. */
test.each<[string, mine: QuickRecords, theirs: QuickRecords, both: QuickRecords]>([
  ["price and name", menu({ price: 9 }), menu({ title: "Big" }), menu({ price: 9, title: "Big" })],
  [
    "two groups of printers",
    menu({ extraPrinterRoutes: ["grill", "bar"] }),
    menu({ extraPrinterRoutes: ["grill", "cold"] }),
    menu({ extraPrinterRoutes: ["grill", "cold", "bar"] }),
  ],
  ["a deleted dish stays deleted", menu({ price: 9 }), menu(undefined), menu(undefined)],
  [
    "an option's price, and another one less",
    menu({}, [option("s", 0), option("l", 3)]),
    menu({}, [option("l", 2), option("xl", 4)]),
    menu({}, [option("l", 3), option("xl", 4)]),
  ],
  [
    "another order of options, and one more",
    menu({}, [option("l", 2), option("s", 0)]),
    menu({}, [option("s", 0), option("l", 2), option("xl", 4)]),
    menu({}, [option("l", 2), option("s", 0), option("xl", 4)]),
  ],
])("both changes hold: %s", (_, mine, theirs, both) => {
  // In the case of an option's price, the change takes l from 2 to 3; `theirs` has dropped s, so s
  // stays away, while l becomes 3 and xl is kept.
  const changes = quickChangesOf(before, mine);
  expect(withQuickChanges(theirs, changes)).toEqual(both);
  // an answer that got lost does no harm
  expect(withQuickChanges(withQuickChanges(theirs, changes), changes)).toEqual(both);
  expect(withQuickChanges(before, changes)).toEqual(mine);
});
