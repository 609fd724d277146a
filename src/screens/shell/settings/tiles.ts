import { messageOf } from "../../../base/text";
import type { ActionNote } from "../../../services/permissions/prompts";
import type { PermissionKey } from "../../../services/permissions/rules/rights";
import { openPage } from "../../../services/platform/open-page";
import { showToast } from "../../../ui/overlays/toast";
import { openReportsPage } from "../header/reports";
import { colourPage } from "./colour";
import { customerScreenPage } from "./customer-screen";
import { devicePage } from "./device";
import { displayPage } from "./display";
import { healthPage, healthTileNews } from "./health/page";
import { logoutPage } from "./logout";
import { modePage } from "./mode";
import { openOutOfStock } from "./out-of-stock/page";
import type { OpenSettingsPage, Settings } from "./page";
import { paymentPage } from "./payment/page";
import { payOut } from "./payout";
import { printersPage } from "./printers/page";
import { factoryReset } from "./reset";
import { installDownloaded, updatePage, updateTileNews } from "./update";

/** What Settings offers, in the order in which it stands there. */
export interface Tile {
  key: string;
  icon: string;
  title: string;
  hint: string;
  /** Asked for first. What asks by itself needs none here. */
  pin?: ActionNote & { key: PermissionKey };
  /**
   * What is new behind the tile, in place of its hint, and a mark that is seen from the door. Asked at each drawing;
   * `tileNewsChanged` asks for another one.
   */
  news?: () => { hint?: string; mark?: string };
  /** Does the one thing at once. Answering false leads on to the page. */
  action?: (settings: Settings) => unknown;
  page?: OpenSettingsPage;
}

export const TILES: readonly Tile[] = [
  { key: "device", icon: "🖥️", title: "Device", hint: "Branch · View · Apply", page: devicePage },
  { key: "display", icon: "🔠", title: "Display Size", hint: "Fonts · Grid · Cart", page: displayPage },
  { key: "color", icon: "🎨", title: "Item Color", hint: "New Order item box", page: colourPage },
  {
    key: "customer",
    icon: "📺",
    title: "Customer Screen",
    hint: "Sizes & weights",
    pin: { key: "customerViewSetting", reason: "Customer Screen", action: "customerViewSetting" },
    page: customerScreenPage,
  },
  {
    key: "printer",
    icon: "🖨️",
    title: "Printer Setup",
    hint: "Receipts & layout",
    page: printersPage,
    pin: { key: "printerSetup", reason: "Printer Setup", action: "printerSetup" },
  },
  { key: "payment", icon: "💳", title: "Payment", hint: "Type · Reader · Test", page: paymentPage },
  {
    key: "reports",
    icon: "📊",
    title: "Reports",
    hint: "Sales & history",
    action(settings) {
      settings.close();
      openReportsPage();
    },
  },
  {
    key: "health",
    icon: "🛡️",
    title: "System Health",
    hint: "Order checks & alerts",
    news: healthTileNews,
    page: healthPage,
  },
  {
    key: "oos",
    icon: "📦",
    title: "Out of Stock",
    hint: "Mark prep items unavailable",
    action: () => {
      openOutOfStock().catch((error) =>
        showToast(`Prep OOS failed: ${messageOf(error)}`, "error", { ttlMs: 6_500 }),
      );
    },
  },
  {
    key: "update",
    icon: "⬇️",
    title: "App Update",
    hint: "Update · Reset · Cache",
    news: updateTileNews,
    action: installDownloaded,
    page: updatePage,
  },
  { key: "mode", icon: "📝", title: "Edit Menu", hint: "Customer or Employee menu", page: modePage },
  {
    key: "customers",
    icon: "👥",
    title: "Customers",
    hint: "List · Search · History",
    action: (settings) => openSecurityScreen(settings, "customers"),
  },
  {
    key: "employees",
    icon: "🧑‍🍳",
    title: "Employees",
    hint: "Roles · PINs · Permissions",
    action: (settings) => openSecurityScreen(settings, "employees"),
  },
  { key: "payout", icon: "💵", title: "Payout", hint: "Cash drawer out", action: payOut },
  {
    key: "factory",
    icon: "🏭",
    title: "Factory Reset",
    hint: "Restore default settings",
    pin: { key: "factoryReset", reason: "Factory Reset (restore default settings)", action: "factoryReset" },
    action: factoryReset,
  },
  { key: "logout", icon: "🚪", title: "Logout", hint: "Sign out of this device", page: logoutPage },
];

/** It asks for the PIN itself. After one that was asked for here the browser would take its window for an advertisement. */
function openSecurityScreen(settings: Settings, list: "customers" | "employees"): void {
  settings.close();
  openPage(`security.html?${list}=1`);
}
