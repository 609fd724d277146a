import { type Cents, centsOf, fromCents } from "../../../../base/money";
import { textOf } from "../../../../base/text";
import { MINUTE, readTime } from "../../../../base/time";
import type { TaskOf } from "../../../outbox/rules/work";
import { haveSameContent, plainCopy } from "../copies";
import {
  type DetailsBefore,
  detailsOnTop,
  joinDetailsBefore,
  type OrderDetails,
  unsavedDetails,
} from "../edits/details";
import { recalcOrderTotalsFromItems } from "../edits/item-total";
import { editOnTop, hasTakenUp, haveSameLines, isSaved, type LineEdit } from "../edits/saved-edit";
import { namedLines } from "../items/line";
import { withOwnItems } from "../items/order-items";
import { costOf, moneyOf } from "../money/money";
import { paidFigures, paidFiguresAfter, payOrder } from "../money/pay";
import { divide, eachWay, takenFor, type Ways } from "../money/taken";
import { paidBy, TENDER_NAMES } from "../money/tenders";
import { noShowFields } from "../no-show";
import type { OrderItem } from "../order-document";
import { getIntentKey, getOrderDateMs, type LocalMarks, type OrderRow, orderIdOf } from "../order-row";
import { hidesBegun } from "../payment-state";
import { isRefundTicket } from "../state";
import { compareLetters } from "../successors";
import { readTaxRate } from "../totals";
import {
  isRefusedCard,
  type QueuedPayment,
  queuedEditOf,
  queuedPaymentsOf,
  queuedVoidOf,
  refusalOf,
  withoutRecorded,
} from "./queued-work";

/**
 * An order of today as this device keeps it: the cloud's newest copy, or the order as it was taken here, and
 * apart from that what the device has changed since. So a copy from before a change never undoes it.
 */
export interface TodayOrder {
  /** The business day and the id by which the device first met the order. It outlives a change of the id. */
  key: string;
  source: LocalMarks["source"];
  doc: OrderRow;
  /** Its document's id, perhaps known before the document itself. */
  cloudId?: string;
  /** Every id by which screens, queues and the cloud name it. */
  names: string[];
  /** Where it stands among the others. */
  placedAt: number;
  changes: { [kind in ChangeKind]?: LocalChange };
  /** Taken on this device, and not in the cloud's copy yet. */
  payments?: QueuedPayment[];
  /** Why the cloud will not take something that still waits in a queue. */
  refusal?: string | undefined;
}

export type ChangeKind = "edit" | "payment" | "void";

export interface LocalChange {
  patch: Partial<OrderRow>;
  at: number;
  /** Since when nothing of the order waits in a queue. */
  sentAt?: number;
  /** Of an edit: what it did to the lines, in turn. They lie on those of the cloud's copy, and its patch has none. */
  lineEdits?: readonly LineEdit[] | undefined;
  /** Of an edit: how the order's details stood at its start. Those that others have changed since stay as they have them. */
  detailsBefore?: DetailsBefore;
}

export interface TodayOrderRow extends OrderRow {
  id: string;
  /** The same from the order's first moment on the board to its last, whatever becomes of its id. */
  screenKey: string;
  __v2LocalMeta: LocalMarks;
}

/** How long a sent change outweighs copies that do not show it. */
const CHANGE_HOLDS = 3 * MINUTE;

/** The order as this device took it. What the cloud has made of it meanwhile stays. */
export function withLocalOrder(order: TodayOrder | undefined, key: string, row: OrderRow): TodayOrder {
  const names = [...new Set([...(order?.names ?? []), ...namesOf(row)])];
  if (order?.source === "cloud") return { ...order, names };
  const placedAt = Math.max(order?.placedAt ?? 0, getOrderDateMs(row));
  return {
    changes: {},
    ...order,
    key,
    source: "local_order",
    doc: { ...order?.doc, ...row },
    names,
    placedAt,
  };
}

/**
 * The order with a copy from the cloud; a copy that is older than the one there is changes nothing, unless it is known
 * to come after the version of that time. Without `now` no change ends by its age.
 */
export function withCloudCopy(
  order: TodayOrder | undefined,
  key: string,
  copy: OrderRow,
  { now = 0, after }: { now?: number | undefined; after?: number | undefined } = {},
): TodayOrder {
  const known = order?.source === "cloud" ? order : undefined;
  if (known && isOlder(copy, known.doc) && readTime(known.doc.updatedAt) !== after) return known;
  const open = Object.entries(withoutEditsInOrder(order?.changes ?? {}));
  const changes = open.filter(([kind, change]) => !isSettled(kind as ChangeKind, change, copy, now));
  const taken = order?.payments ?? [];
  const payments = withoutRecorded(taken, copy).filter(({ sentAt = now }) => !isOver(sentAt, now));
  const isUnchanged = changes.length === open.length && payments.length === taken.length;
  if (known && isUnchanged && haveSameContent(known.doc, copy)) return known;
  return {
    key,
    source: "cloud",
    doc: plainCopy(copy),
    cloudId: orderIdOf(copy),
    names: [...new Set([...(order?.names ?? []), ...namesOf(copy)])],
    placedAt: Math.max(order?.placedAt ?? 0, getOrderDateMs(copy)),
    changes: Object.fromEntries(changes),
    payments,
    refusal: order?.refusal,
  };
}

/** Laid over a copy, an edit that came with the order would undo what was changed since. */
function withoutEditsInOrder(changes: TodayOrder["changes"]): TodayOrder["changes"] {
  const { edit, ...others } = changes;
  const lineEdits = edit?.lineEdits?.filter(({ isInOrder }) => !isInOrder);
  if (!edit || lineEdits?.length === edit.lineEdits?.length) return changes;
  return lineEdits?.length ? { ...others, edit: { ...edit, lineEdits } } : others;
}

/** Whether the cloud's copy can speak for itself again. */
function isSettled(kind: ChangeKind, change: LocalChange, copy: OrderRow, now: number): boolean {
  const { patch, sentAt, lineEdits } = change;
  if (sentAt === undefined) return false;
  if (isOver(sentAt, now)) return true;
  if (kind === "payment") {
    return Math.max(takenFor(copy).all, moneyOf(copy).paid) >= toldAmounts(patch, copy.total).all;
  }
  if (kind === "void") return copy.noshow === true;
  // the cloud has the edit: whatever its copy shows otherwise was not taken, or has been changed since
  if (lineEdits?.length && lineEdits.every((edit) => isSaved(edit, copy))) return true;
  if (unsavedDetails(patchOn(copy, change) as OrderDetails, copy).length > 0) return false;
  const edited = lineEdits ? editedLines(copy, change) : patch;
  const isShown = !lineEdits || haveSameLines(edited.items ?? [], copy.items ?? []);
  return isShown && (edited.total === undefined || Math.abs(costOf(copy).total - costOf(edited).total) <= 2);
}

const patchOn = (order: OrderRow, { patch, detailsBefore }: LocalChange) =>
  detailsOnTop(patch as OrderDetails, detailsBefore, order).edit as Partial<OrderRow>;

/** The order's lines and totals with an edit of this device on top, as the cloud will have them. */
function editedLines(order: OrderRow, change: LocalChange, branchTaxRate?: number): Partial<OrderRow> {
  let items = namedLines(order.items);
  for (const edit of change.lineEdits ?? []) {
    const known = new Set(items.map(idOfLine));
    // after a power cut the device's copy can be older than the edit, and no line is ever taken out of an order
    const more = namedLines(edit.startItems).filter((line) => !known.has(idOfLine(line)) && !line.voided);
    items = editOnTop(edit, { ...order, items: isSaved(edit, order) ? items : [...items, ...more] }).items;
  }
  return {
    items,
    ...recalcOrderTotalsFromItems(items, { ...order, ...patchOn(order, change) }, readTaxRate(branchTaxRate)),
  };
}

/** Whether a change was sent so long ago that the cloud's copy holds, also when the clock was set back since. */
function isOver(sentAt: number, now: number): boolean {
  return now > 0 && Math.abs(now - sentAt) > CHANGE_HOLDS;
}

/** The order with a change made on this device. Changes of one kind become one, the latest on top. */
export function withChange(order: TodayOrder, kind: ChangeKind, change: LocalChange): TodayOrder {
  const open = order.changes[kind];
  // two windows can write in the other order than they were used in
  const isLate = open !== undefined && open.at > change.at;
  const [earlier, later] = isLate ? [change, open] : [open, change];
  return { ...order, changes: { ...order.changes, [kind]: joinChanges(earlier, later) } };
}

function joinChanges(earlier: LocalChange | undefined, later: LocalChange): LocalChange {
  const patch = { ...earlier?.patch, ...later.patch };
  const known = earlier?.lineEdits ?? [];
  const news = later.lineEdits?.filter((edit) => !known.some((other) => hasTakenUp(other, edit))) ?? [];
  const lineEdits = [...known.filter((edit) => !news.some((other) => hasTakenUp(other, edit))), ...news];
  const before = joinDetailsBefore(earlier?.detailsBefore, later.detailsBefore);
  return {
    ...later,
    patch,
    ...(Object.keys(before).length > 0 && { detailsBefore: before }),
    ...((earlier?.lineEdits ?? later.lineEdits) && { lineEdits }),
  };
}

const idOfLine = ({ lineId }: OrderItem) => lineId;

/** Takes back a change that the cloud has refused. */
export function withoutChange(order: TodayOrder, kind: ChangeKind): TodayOrder {
  const { [kind]: _, ...changes } = order.changes;
  return { ...order, changes, payments: kind === "payment" ? [] : order.payments };
}

/**
 * Notes which work for the order waits in a queue: until it is sent, what the device has changed holds without a
 * limit. Payments are read from the queue itself, which also knows those that the screen had no time to tell of.
 */
export function withUnsentWork(known: TodayOrder, tasks: readonly TaskOf[], now: number): TodayOrder {
  // what was refused holds nothing up against later copies
  const isUnsent = tasks.some(({ isRefused }) => !isRefused);
  const refused = queuedPaymentsOf(tasks.filter(isRefusedCard));
  const order = refused.length > 0 ? withoutPayments(known, refused) : known;
  const open = withQueuedVoid(withQueuedEdit(withEditsInOrder(order, tasks), tasks), tasks);
  const changes = Object.entries(open).map(([kind, { sentAt = now, ...change }]) => [
    kind,
    isUnsent ? change : { ...change, sentAt },
  ]);
  const queued = withoutRecorded(queuedPaymentsOf(tasks.filter((task) => !isRefusedCard(task))), order.doc);
  const sent = (order.payments ?? []).filter(({ id }) => !queued.some((payment) => payment.id === id));
  const all = [...queued, ...sent.map((payment) => ({ sentAt: now, ...payment }))];
  // the first one brings the fees, and none comes any more once the order is paid
  const payments = all.sort((one, other) => one.at - other.at);
  const next = { ...order, changes: Object.fromEntries(changes), payments, refusal: refusalOf(tasks) };
  return haveSameContent({ payments: [], ...known }, next) ? known : next;
}

/**
 * While an order waits to be created and no edit of it does, those that were made are in its own task. Once the cloud has it,
 * that task waits for its answer alone, and edits have been sent by themselves.
 */
function withEditsInOrder(
  { source, cloudId, changes }: TodayOrder,
  tasks: readonly TaskOf[],
): TodayOrder["changes"] {
  const { edit } = changes;
  const isNew = source !== "cloud" && !cloudId;
  const isWaiting = isNew && tasks.some(({ payload }) => "cartItems" in payload);
  const isWhole = isWaiting && !queuedEditOf(tasks);
  if (!isWhole || !edit?.lineEdits) return changes;
  const lineEdits = edit.lineEdits.map((each) => ({ ...each, isInOrder: true }));
  return { ...changes, edit: { ...edit, lineEdits } };
}

/**
 * An edit is on the board for as long as it waits, also when the device went off before the screen could tell of it. It goes
 * when the cloud refuses it.
 */
function withQueuedEdit(changes: TodayOrder["changes"], tasks: readonly TaskOf[]): TodayOrder["changes"] {
  const queued = queuedEditOf(tasks);
  if (!queued) return changes;
  const { edit: known, ...others } = changes;
  const { isRefused, ...edit } = queued;
  if (isRefused) return others;
  const joined = joinChanges(known, edit);
  if (!known || known.at < edit.at) return { ...others, edit: joined };
  // what a screen has told since is newer, but for the lines: these are stored in the queue first
  return { ...others, edit: { ...joined, ...known, lineEdits: joined.lineEdits } };
}

/** A void is on the board for as long as it waits, and goes when the cloud refuses it. */
function withQueuedVoid(changes: TodayOrder["changes"], tasks: readonly TaskOf[]): TodayOrder["changes"] {
  const queued = queuedVoidOf(tasks);
  if (!queued) return changes;
  const { void: known, ...others } = changes;
  if (queued.isRefused) return others;
  // after all that is shown of the order, wherever the clock stands
  const at = Math.max(queued.at, ...Object.values(others).map((earlier) => earlier.at + 1));
  return { ...others, void: known ?? { patch: noShowFields(queued.at), at } };
}

/** The order without refused payments, and without what the screen has told of them. */
function withoutPayments(order: TodayOrder, refused: readonly QueuedPayment[]): TodayOrder {
  const isRefused = ({ id }: QueuedPayment) => refused.some((payment) => payment.id === id);
  const payments = order.payments?.filter((payment) => !isRefused(payment));
  return { ...withoutChange(order, "payment"), payments };
}

/**
 * The device has learned which cloud order this is, and perhaps by which number it is called now; the cloud's copy follows.
 */
export function withCloudId(order: TodayOrder, cloudId: string, displayNumber = ""): TodayOrder {
  if (order.cloudId) return order;
  const number = displayNumber && { displayNumber, orderDisplayNumber: displayNumber };
  return {
    ...order,
    cloudId,
    doc: { ...order.doc, ...number },
    names: [...new Set([...order.names, cloudId])],
  };
}

/** Two records that turn out to be one order, under the key of the first. */
export function joinOrders(kept: TodayOrder, other: TodayOrder): TodayOrder {
  const isOtherNewer = other.source === "cloud" && (kept.source !== "cloud" || isOlder(kept.doc, other.doc));
  const changes = { ...other.changes, ...kept.changes };
  for (const [kind, change] of Object.entries(other.changes)) {
    if (change.at > (kept.changes[kind as ChangeKind]?.at ?? 0)) changes[kind as ChangeKind] = change;
  }
  const newer = isOtherNewer ? other : kept;
  const payments = new Map(
    [...(other.payments ?? []), ...(kept.payments ?? [])].map((each) => [each.id, each]),
  );
  return {
    ...newer,
    key: kept.key,
    cloudId: kept.cloudId ?? other.cloudId,
    names: [...new Set([...kept.names, ...other.names])],
    placedAt: Math.max(kept.placedAt, other.placedAt),
    changes,
    payments: withoutRecorded([...payments.values()], newer.doc),
  };
}

/**
 * The order as it is shown: with the device's own changes, as the cloud will have it. The branch's tax rate is for orders
 * without one.
 */
export function rowOf(order: TodayOrder, branchTaxRate?: number): TodayOrderRow {
  const { doc, cloudId, changes, payments = [] } = order;
  const { payment: told, ...others } = changes;
  const open = Object.values(others).sort((one, other) => one.at - other.at);
  let row: OrderRow = Object.assign({}, doc, ...open.map((change) => patchOn(doc, change)));
  if (changes.edit?.lineEdits)
    row = { ...withOwnItems(row), ...editedLines(doc, changes.edit, branchTaxRate) };
  // until the cloud hears of a new time, the kitchen goes by its copy, and what is cooked and paid stays
  if (changes.edit && order.source === "cloud" && hidesBegun(doc, row, changes.edit.at))
    row = { ...row, hadBegun: true };
  const isPaying = told !== undefined || payments.length > 0;
  // the mark of an order can be that of a payment which still waits here: then only recorded amounts count
  if (changes.edit && !isPaying) row = { ...row, ...paidFiguresAfter(doc, row) };
  for (const payment of payments) {
    const paid = payOrder(row, payment);
    // the reports count an order on the day of its payment
    const paidAt = paid.paymentStatus === "paid" ? (row.paidAt ?? payment.at) : undefined;
    row = { ...row, ...paid, paidAt };
  }
  if (told) row = withTold(row, told, changes.edit);
  return {
    ...row,
    id: cloudId ?? orderIdOf(doc),
    screenKey: order.key,
    __v2LocalMeta: {
      source: cloudId ? "cloud" : order.source,
      pendingEdit: changes.edit !== undefined || changes.void !== undefined,
      pendingPayment: isPaying,
      refusal: order.refusal,
      localUpdatedAt: Math.max(
        order.source === "cloud" ? 0 : order.placedAt,
        ...[...Object.values(changes), ...payments].map(({ at }) => at),
      ),
    },
  };
}

/**
 * A screen of this device tells what it has taken before it is in a queue. So the order is never less paid than that,
 * and the total has the fee that came with the payment.
 */
function withTold(row: OrderRow, { patch, at }: LocalChange, edit: LocalChange | undefined): OrderRow {
  const taken = takenFor(row);
  // what it has told is in the queue by now, or in the cloud's copy, where nobody goes by older totals
  if (taken.all >= takenFor(patch).all && taken.all > 0) return row;
  const total = edit && edit.at > at ? row.total : Math.max(centsOf(row.total), centsOf(patch.total)) / 100;
  const [known, told] = [{ ...divide(taken, taken.all), all: taken.all }, toldAmounts(patch, total)];
  for (const name of [...TENDER_NAMES, "all"] as const) known[name] = Math.max(known[name], told[name]);
  const paymentType = patch.paymentType ?? row.paymentType;
  const paid = { ...paidBy(known), amountPaid: fromCents(known.all), paymentType };
  return { ...row, ...paidFigures({ ...row, ...paid, total }) };
}

/** A screen that says only that the order is paid means all of it. */
function toldAmounts(patch: Partial<OrderRow>, total: number | undefined): Ways & { all: Cents } {
  const taken = takenFor(patch);
  if (taken.all > 0) return { ...divide(taken, taken.all), all: taken.all };
  const money = moneyOf({ total, ...patch });
  return { ...eachWay((way) => money[way]), all: money.paid };
}

/**
 * Today's orders without the tickets of money given back. The tickets of a split order are equally old, and go by their
 * letters.
 */
export function listNewestFirst(orders: Iterable<TodayOrder>, show: (order: TodayOrder) => TodayOrderRow) {
  return [...orders]
    .filter(({ doc }) => !isRefundTicket(doc))
    .sort((one, other) => other.placedAt - one.placedAt || compareLetters(one.doc, other.doc))
    .map(show);
}

export function namesOf(row: OrderRow): string[] {
  const names = [orderIdOf(row), textOf(row.clientOrderId), getIntentKey(row)];
  return [...new Set(names.filter((name) => name !== ""))];
}

/** Not every writer moves the time, so copies of one time are taken as they come. */
function isOlder(copy: OrderRow, other: OrderRow): boolean {
  const [time, otherTime] = [readTime(copy.updatedAt), readTime(other.updatedAt)];
  return time !== undefined && otherTime !== undefined && time < otherTime;
}
