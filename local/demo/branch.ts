/*
 * Gathers the records of one branch in a map from full path to fields and writes nothing to a
 * database itself. A single helper puts the branch's root before each path and stamps the times,
 * so settings, roles, devices and views go through it. Views come in two kinds: quick views keep
 * each item and group in a document of its own, card views keep their menu in a few larger ones.
 * Several quick views are parts of one counter menu, so a change to that menu shows in them too.
 */
import { DAY } from "../../src/base/time";
import type { MenuState } from "../../src/services/menu/rules/menu-types";
import { Timestamp } from "../database/types";
import { WITHOUT_PRINTERS } from "./accounts";
import { brunchMenu } from "./menu/brunch";
import { cardDocuments, cardMenu, emptyMenu, eveningMenu, tabMenu } from "./menu/card-menu";
import { deliveryMenu } from "./menu/delivery";
import { largeMenu } from "./menu/large-menu";
import { layoutOfView, layoutsOfCategories } from "./menu/layout";
import { partOf, type QuickMenu, quickMenu } from "./menu/quick-menu";
import { KITCHEN_SORT, kitchenBindings, type PrintedRestaurant, printerSettings } from "./printers";
import {
  BRANCH,
  DEVICES,
  deviceIdIn,
  EXPENSES,
  OPENING_HOURS,
  outOfStock,
  PRESET,
  ROLES,
  SETTINGS,
} from "./restaurant";

/** What a branch has before its first order, but for its employees: documents by their paths. */
export function branchDocuments(
  branch: string,
  restaurant: PrintedRestaurant,
  { openedAt, now }: { openedAt: number; now: number },
): Map<string, object> {
  const root = `branches/${branch}`;
  const documents = new Map<string, object>();
  const time = Timestamp.fromMillis(openedAt);
  // The fields are spread last, so a caller can replace either stamp, as the menus do with plain
  // milliseconds. A second call with the same path replaces the whole document, it does not merge.
  const add = (path: string, fields: object) =>
    documents.set(`${root}${path}`, { createdAt: time, updatedAt: time, ...fields });

  // Decides three things together: the printer settings, the time of their last sharing, and the
  // bindings of each register. Where it is false, the keys are absent rather than empty, since
  // spreading `false` adds nothing.
  const hasPrinters = branch !== WITHOUT_PRINTERS;
  add("", { systemType: "m2" });
  add("/settings/config", {
    ...SETTINGS,
    outOfStockByItem: outOfStock(now),
    kioskReaderArrowByDeviceId: { [deviceIdIn(branch, "kiosk-2")]: "left" },
    ...(hasPrinters && {
      ...printerSettings(restaurant, deviceIdIn(branch, "counter-2")),
      psPrinterSharedUpdatedAt: time,
    }),
    ...(branch !== BRANCH && KITCHEN_SORT),
  });
  add("/settings/reportsExpenseConfig", EXPENSES);
  // A list of rights becomes a record, `["a", "b"]` giving `{ a: true, b: true }`. A right that a
  // role lacks has no key at all, not `false`.
  for (const { id, rights, ...role } of ROLES) {
    add(`/roles/${id}`, { ...role, permissions: Object.fromEntries(rights.map((right) => [right, true])) });
  }
  // `active` stands before the spread, so a device can bring its own; the id and the branch stand
  // after it, so they win over whatever the device says.
  for (const { id, ...device } of DEVICES) {
    const deviceId = deviceIdIn(branch, id);
    add(`/devices/${deviceId}`, { active: true, ...device, deviceId, branchCode: branch });
    if (hasPrinters && device.type === "register")
      add(`/devices/${deviceId}/state/panelPrintV2`, kitchenBindings(id));
  }

  add("/devices/default", { ...PRESET, branchCode: branch });

  // JavaScript counts the offset westwards, hence the minus: five hours behind UTC comes as 300
  // and is stored as -300. It is that of the machine's own time zone on the day of opening,
  // daylight saving included.
  const tzOffsetMinutes = -new Date(openedAt).getTimezoneOffset();
  const hours = { enabled: true, start: null, end: null, weeklySchedule: OPENING_HOURS, tzOffsetMinutes };
  // Items and groups lie below `menustate`, each under its own id, so two with the same id would
  // leave only the later one. The entry in `menuMeta` bears the same time as the menu and has to
  // go with it.
  const addQuickView = (id: string, view: object, { items, groups }: QuickMenu) => {
    const menu = `/views/${id}/menu/menustate`;
    add(`/views/${id}`, view);
    add(menu, { systemType: "m2", updatedAt: openedAt });
    for (const item of items) add(`${menu}/m2QuickItems/${item.id}`, item);
    for (const group of groups) add(`${menu}/m2QuickCustomizations/${group.id}`, group);
    add(`/menuMeta/m2QuickMenu:${id}`, { menuVersion: openedAt, updatedAtMs: openedAt });
  };
  const counterMenu = quickMenu(openedAt);
  const counter = { name: "Counter", systemType: "m2", m2RequiredLevels: ["level2"], onlineOrder: hours };
  addQuickView("main", { ...counter, isDefault: true, layout: layoutOfView() }, counterMenu);
  // The key is encoded because a slash in it would otherwise split the path into further segments.
  for (const [contextKey, layout] of layoutsOfCategories())
    add(`/views/main/layoutContexts/${encodeURIComponent(contextKey)}`, { layout });
  addQuickView("bar", { name: "Bar", systemType: "m2" }, partOf(counterMenu, "Drinks", "Desserts"));
  const tables = partOf(counterMenu, "Burgers", "Salads and Soups", "Sides", "Desserts", "Drinks");
  addQuickView("table", { name: "Tables", systemType: "m2" }, tables);
  addQuickView("delivery", { name: "Delivery", systemType: "m2" }, deliveryMenu());
  if (branch === "B1") addQuickView("banquet", { name: "Banquet", systemType: "m2" }, largeMenu(openedAt));
  // as views were made before they had types
  addQuickView("catering", { name: "Catering" }, partOf(counterMenu, "Bowls and Plates", "Sides"));

  const kiosk = { ...hours, withoutPayment: false, tipPercents: SETTINGS.kioskTipPercents };
  // The menu itself is published as 3 whatever the manifest says; only the manifest can differ.
  // Views count as a day old unless they bring their own `createdAt`. The inner `documents` hides
  // the map of the same name, but `add` still writes to the map.
  const addCardView = (id: string, view: object, menu: MenuState, manifest = publishedAs(3)) => {
    add(`/views/${id}`, { systemType: "new_panel", createdAt: openedAt - DAY, ...view });
    const documents = cardDocuments({ ...menu, ...publishedAs(3) });
    for (const [name, fields] of documents) add(`/views/${id}/menu/${name}`, fields);
    add(`/views/${id}/menu/manifest`, manifest);
  };
  // the newest one, with which the menu editor starts
  const kioskView = { name: "Kiosk and online", createdAt: openedAt, onlineOrder: hours, kiosk };
  addCardView("kiosk", kioskView, cardMenu());
  // whoever goes by its manifest keeps an older menu
  addCardView("garden", { name: "Garden bar" }, tabMenu(), publishedAs(2));
  addCardView("evening", { name: "Evening" }, eveningMenu());
  addCardView("winter", { name: "Winter" }, emptyMenu());
  if (branch !== "B1") addCardView("brunch", { name: "Brunch" }, brunchMenu());
  return documents;
}

/** As older applications tell one state of a menu from another. */
const publishedAs = (bundleVersion: number) => ({ bundleVersion, bundleHash: `harbor-${bundleVersion}` });
