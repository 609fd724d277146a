import { isDeepStrictEqual } from "node:util";
import { haveSameLines, paidEditFault } from "../../src/services/orders/rules/edits/saved-edit";
import { namedLines } from "../../src/services/orders/rules/items/line";
import { withOwnItems } from "../../src/services/orders/rules/items/order-items";
import { moneyOf } from "../../src/services/orders/rules/money/money";
import { PAID_FIELDS, TENDER_NAMES } from "../../src/services/orders/rules/money/tenders";
import type { OrderDoc, OrderItem } from "../../src/services/orders/rules/order-document";
import { isOrderOutDeliveryOrder } from "../../src/services/orders/rules/order-kinds";
import { type SaleKind, saleKindOf } from "../../src/services/orders/rules/sales/kinds";
import { isHeldBack } from "../../src/services/orders/rules/state";
import type { Fields, Timestamp } from "../database/types";
import { compareValues } from "../database/values";
import type { Caller } from "../functions/types";

/**
 * Which documents an account may reach through the database's own connection. Cloud functions are not bound by
 * this. What no account may read (password and PIN hashes, device secrets) stands in top-level collections that
 * are not named here.
 */

/** Collections of a branch that screens write. All others are read only: the cloud alone writes them. */
const WRITTEN_BY_SCREENS = new Set([
  "deadLetterTasks",
  "devices",
  "kioskLogs",
  "menuMeta",
  "newmenu",
  "orderSequences",
  "orders",
  "printJobs",
  "roles",
  "settings",
  "views",
]);

/** Accounts, what belongs to them and their sign-ins stand outside the branches, devices and older orders. */
export function decidesAccess(path: string): boolean {
  return !/^(branches|devices|orders)\//.test(path);
}

/**
 * A kiosk stands among guests: it orders from the menu, and changes neither the menu and what is charged for it nor who may
 * do what.
 */
const CLOSED_TO_KIOSKS = new Set(["menuMeta", "newmenu", "roles", "settings", "views"]);

/** The path names a document or a whole collection. `stored` is the document as it stands, if there is one. */
export function mayRead(caller: Caller | undefined, path: string, stored?: Fields): boolean {
  if (!caller) return false;
  const [top, id = ""] = path.split("/");
  if (top === "branches") return caller.branches.includes(id);
  if (top === "restaurants") return id === caller.uid;
  // the order of another application; one that is missing reads as missing
  if (top === "orders") return id !== "" && (!stored || stored.restaurantId === caller.uid);
  return top === "devices" && id !== "" && (!stored || isOwnDevice(caller, stored));
}

/** `next` is the document as the write would leave it at that time, nothing when the write deletes it. */
export function mayWrite(
  caller: Caller | undefined,
  path: string,
  next?: Fields,
  stored?: Fields,
  time?: Timestamp,
): boolean {
  if (!caller || !mayRead(caller, path, stored)) return false;
  const [top, branch = "", collection = ""] = path.split("/");
  if (top === "devices") return !next || isOwnDevice(caller, next);
  if (top === "orders") return !isKiosk(caller) && marksPayment(next, stored);
  if (top !== "branches" || !WRITTEN_BY_SCREENS.has(collection)) return false;
  if (collection === "roles" && !caller.staffApprovers?.[branch]) return false;
  // an order goes only by the function that asks for a PIN, its money is written by functions alone
  if (collection === "orders" && (!next || !keepsMoney(next, stored, time))) return false;
  return !(CLOSED_TO_KIOSKS.has(collection) && isKiosk(caller));
}

/**
 * What was taken for a stored order, who has sold it, the day that it counts for, whether the kitchen has begun with it, and
 * the number by which the log names it.
 */
const SET_BY_FUNCTIONS = [
  "orderNumber",
  "displayNumber",
  "orderDisplayNumber",
  "source",
  "createdAt",
  "createdAtClient",
  "scheduledFor",
  "scheduledReadyAt",
  "newestAt",
  "kitchenLeadTimeMin",
  "hadBegun",
  "paidAt",
  "payments",
  "paymentsV2",
  "amountPaid",
  ...PAID_FIELDS,
  "paidCents",
  "paidTotal",
];

/**
 * How an order stands in the books and on the board. Voided, called merged or a delivery platform's own, hidden, refunded or
 * marked as paid, nobody would miss its money. Functions do all that, and note who wanted it.
 */
function standingOf(order: Fields): string {
  const money = moneyOf(order);
  const { other, tips, refunded } = money;
  const isHidden = Boolean(order.hiddenInRegister);
  const kinds = [saleKindOf(order), isOrderOutDeliveryOrder(order), isHidden];
  const byTender = TENDER_NAMES.flatMap((tender) => [money[tender], refunded[tender]]);
  return [...kinds, ...byTender, other, tips, refunded.total].join();
}

/** What a new order can be. Cash that is taken later for a voided one would be in no report. */
const BEGINNINGS = new Set<SaleKind>(["sale", "added", "never-sent", "taken-back"]);

/** What was refunded stands on the line that it was given back for, and to a paid order dishes are only added. */
function keepsLines(next: Fields, stored: Fields, isPaid: boolean): boolean {
  const [after = [], before = []] = [next, stored].map((order) =>
    namedLines(withOwnItems(order as OrderDoc).items),
  );
  const refundsOf = (lines: OrderItem[]) =>
    lines.flatMap(({ lineId, refunds }) => (refunds ? [[lineId, refunds]] : []));
  if (!isDeepStrictEqual(refundsOf(after), refundsOf(before))) return false;
  if (!isPaid) return true;
  const paid = before.filter(({ addedAfterPayment }) => !addedAfterPayment);
  const left = after.filter(({ lineId }) => paid.some((line) => line.lineId === lineId));
  return haveSameLines(paid, left) && [undefined, "nothingNew"].includes(paidEditFault(before, after));
}

function keepsMoney(next: Fields, stored: Fields | undefined, time: Timestamp | undefined): boolean {
  if (!stored) {
    const { total, refunded } = moneyOf(next);
    const kind = saleKindOf(next);
    // a ticket that takes dishes back has no bill
    const isFair = BEGINNINGS.has(kind) && !(kind === "taken-back" && total > 0);
    const isWhole = refunded.total === 0 && TENDER_NAMES.every((tender) => refunded[tender] === 0);
    return isFair && isWhole && !isOrderOutDeliveryOrder(next);
  }
  // an order for which nothing was taken may say so or not
  const taken = (order: Fields, field: string) => order[field] || null;
  if (SET_BY_FUNCTIONS.some((field) => compareValues(taken(next, field), taken(stored, field)) !== 0))
    return false;
  if (standingOf(next) !== standingOf(stored)) return false;
  // what waits for its money was never cooked, and can become smaller without a word
  if (isHeldBack(next) && !isHeldBack(stored)) return false;
  const [before, after] = [moneyOf(stored), moneyOf(next)];
  if (!keepsLines(next, stored, before.isLocked)) return false;
  // part payments count for the day of the last change
  const isTimely = [stored.updatedAt, time].some(
    (at) => compareValues(taken(next, "updatedAt"), at ?? null) === 0,
  );
  // for less, what was taken would pass for change, or what is still due be forgotten
  const sums = ["total", "subtotal", "tax"] as const;
  return !before.isLocked || (isTimely && sums.every((sum) => after[sum] >= before[sum]));
}

const PAYMENT_MARK = ["paymentStatus", "paymentType", "paymentUpdatedBy", "updatedAt"];

/** All that this system does with an order outside the branches. */
function marksPayment(next: Fields | undefined, stored: Fields | undefined): boolean {
  if (!next || !stored) return false;
  const others = Object.keys({ ...stored, ...next }).filter((field) => !PAYMENT_MARK.includes(field));
  return others.every((field) => compareValues(next[field] ?? null, stored[field] ?? null) === 0);
}

/** Devices also have an older copy outside their branch, which names its owner. */
function isOwnDevice(caller: Caller, device: Fields): boolean {
  return typeof device.branchCode === "string" && caller.branches.includes(device.branchCode);
}

export function isKiosk({ claims }: Caller): boolean {
  return claims.kiosk === true || claims.role === "kiosk" || claims.deviceType === "kiosk";
}

/** Pictures stand below `new-panel-card-images/{branch}/` and `kiosk-starter-photos/{branch}/`. */
export function mayUpload(caller: Caller | undefined, name: string): boolean {
  const [folder, branch = ""] = name.split("/");
  const known = folder === "new-panel-card-images" || folder === "kiosk-starter-photos";
  return known && caller?.branches.includes(branch) === true && !isKiosk(caller);
}
