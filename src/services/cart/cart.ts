import { readNumber } from "../../base/money";
import { createSignal } from "../../base/signal";
import { keysWith, readJson, remove, takeWindowName, writeJson } from "../../base/store";
import { storeSoon } from "../../base/store-soon";
import { asRecord, isRecord, textOf } from "../../base/text";
import { HOUR, SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { branchKey } from "../identity/branch-key";
import { readLine } from "../orders/rules/items/line";
import { toOrderItem } from "../orders/rules/items/written-line";
import type { OrderItem } from "../orders/rules/order-document";
import { noteChange, recovered } from "../outbox/journal";
import { CART_MODES, type CartLine, type CartMode } from "./rules/lines";

type Lines = readonly CartLine[];

interface Content {
  lines: Lines;
  mode: CartMode;
  changedAt: number;
}

const CARTS = "zel:cart:v1:";

/** The order screen's, by what is around it: "shell", "register", or its "own" window. */
export const orderCart = (place: string) => new Cart(`order:${place}`);

/** Later the guest has gone. */
const GUEST_WAITS = HOUR;

/** What all screens and windows of the device have in their carts for guests who may still be there. */
export function listWaitingLines(): CartLine[] {
  return keysWith(CARTS)
    .map(readCart)
    .filter(({ changedAt }) => Math.abs(Date.now() - changedAt) < GUEST_WAITS)
    .flatMap(({ lines }) => lines.filter(({ voided }) => !voided));
}

/** Of all screens and branches: when the account leaves the device. */
export function forgetCarts(): void {
  for (const key of keysWith(CARTS)) drop(key);
}

/** With the journal, as after a power cut a guest would else miss the dishes that were tapped last. */
function keep(key: string, value: unknown): void {
  writeJson(key, value);
  noteChange(key);
}

function drop(key: string): void {
  remove(key);
  noteChange(key);
}

/**
 * The cart of one screen. Lines never change themselves: whoever changes the cart gives it others. It is kept on the
 * device, one entry a line, and is there again after a reload or a power cut.
 */
export class Cart {
  readonly changed = createSignal();
  private name: string;
  private key: string;
  private content: Content;
  /** As the device has it. */
  private stored: Content;
  private newNotes: { key: string; notes: Record<string, unknown> } | undefined;

  /** Screens that share a browser each have a name. */
  constructor(name: string) {
    this.name = CARTS + name;
    this.key = branchKey(this.name);
    this.content = readCart(this.key);
    this.stored = this.content;
  }

  /**
   * For a screen that is a counter itself. It can be open in several windows, each with an order of its own, and after a power
   * cut the counter's start brings the last taps back. Before anything else is done with the cart.
   */
  async takeOwn(): Promise<void> {
    await withLimit(recovered, 2 * SECOND).catch(() => undefined);
    this.name = await takeWindowName(this.name, (name) => readCart(branchKey(name)).lines.length > 0);
    this.key = branchKey(this.name);
    this.content = readCart(this.key);
    this.stored = this.content;
  }

  /** What the screen has noted of the order beside its lines. */
  readNotes(): Record<string, unknown> {
    this.store();
    return readJson(notesKey(branchKey(this.name)), asRecord) ?? {};
  }

  /** `isTouch`: somebody has said something for the guest, who is there then as with a dish. */
  note(notes: Record<string, unknown>, isTouch = false): void {
    this.newNotes = { key: notesKey(branchKey(this.name)), notes };
    if (isTouch) this.content = { ...this.content, changedAt: Date.now() };
    storeSoon(this.store);
  }

  get lines(): Lines {
    return this.content.lines;
  }

  get mode(): CartMode {
    return this.content.mode;
  }

  /** Milliseconds of the device's own clock. */
  get changedAt(): number {
    return this.content.changedAt;
  }

  /** It has lines for a guest who may still be there. */
  get isWaiting(): boolean {
    return this.lines.length > 0 && !this.isOld;
  }

  /** Nobody has touched it for so long that its guest has gone. */
  get isOld(): boolean {
    return Math.abs(Date.now() - this.changedAt) >= GUEST_WAITS;
  }

  set(lines: Lines, mode = this.mode): void {
    const key = branchKey(this.name);
    if (key !== this.key) {
      this.store();
      this.key = key;
      this.stored = { lines: [], mode, changedAt: 0 };
    }
    this.content = { lines, mode, changedAt: Date.now() };
    storeSoon(this.store);
    this.changed.emit();
  }

  /** Lines and notes together: lines of an order that is changed would else come back as those of a new one. */
  private readonly store = () => {
    const { key, stored, content, newNotes } = this;
    this.stored = content;
    this.newNotes = undefined;
    if (content !== stored) storeCart(key, stored.lines, content);
    if (newNotes) keep(newNotes.key, newNotes.notes);
  };
}

interface StoredLine {
  /** As orders keep it, so that a newer version of the screen can read it too. */
  item: OrderItem;
  stored?: OrderItem;
  picks?: unknown;
  voidNote?: CartLine["voidNote"];
}

const notesKey = (key: string) => `${key}:notes`;
const lineKey = (key: string, lineId: string) => `${key}:${lineId}`;

/** A full device keeps less of it. The cart itself goes on, and its order says so if it cannot be stored either. */
function storeCart(key: string, before: Lines, { lines, ...content }: Content): void {
  for (const line of lines) {
    if (before.includes(line)) continue;
    const { stored, picks, voidNote } = line;
    keep(lineKey(key, line.lineId), {
      item: toOrderItem(line),
      stored,
      picks,
      voidNote,
    } satisfies StoredLine);
  }
  const order = lines.map(({ lineId }) => lineId);
  keep(key, { order, ...content });
  for (const { lineId } of before) if (!order.includes(lineId)) drop(lineKey(key, lineId));
}

function readCart(key: string): Content {
  const { order, mode, changedAt } = readJson(key, asRecord) ?? {};
  const ids = Array.isArray(order) ? order.map(textOf) : [];
  return {
    lines: ids.flatMap((lineId) => readJson(lineKey(key, lineId), readStoredLine) ?? []),
    mode: CART_MODES.find((known) => known === mode) ?? "remove",
    changedAt: readNumber(changedAt) ?? 0,
  };
}

function readStoredLine(entry: unknown): CartLine | undefined {
  if (!isRecord(entry) || !isRecord(entry.item)) return undefined;
  const { item, ...more } = entry as unknown as StoredLine;
  return { ...readLine(item), stored: undefined, ...more };
}
