/*
 * Copies ticked dishes into the device's store and pastes them below what is open. The first press
 * of Copy turns copying on, taps then tick cards, and the second press stores the full records and
 * turns it off. Paste reads them back, makes copies for the deepest fitting place and adds them to
 * the menu in one edit. The ticks and the mode live in this module alone, while what was copied is
 * shared with the device's other order screens.
 */
import { onStoreChange } from "../../../../base/store";
import { isRecord, textOf } from "../../../../base/text";
import { placeOf } from "../../../../services/menu/place";
import { copiesFor } from "../../../../services/menu/rules/editing/card-copies";
import { routesAbove } from "../../../../services/menu/rules/editing/item-form";
import { LEVEL_LABELS, openPlaces } from "../../../../services/menu/rules/editing/places";
import type { QuickItem } from "../../../../services/menu/rules/menu-types";
import { isAddOn, isDirect, rankOf } from "../../../../services/menu/rules/quick/quick-levels";
import { ignoreSecondTap } from "../../../../ui/overlays/second-tap";
import { showToast } from "../../../../ui/overlays/toast";
import { editInPlace } from "../../layout/kept-cells";
import { getQuickMenu } from "../../quick/menu";
import { getState, redraw } from "../../state";
import { showLevel } from "../arrange/levels";
import { currentRecords, openPath } from "../forms/menu";
import { adminModeEnded, itemTapped, selectItem } from "../state";
import { tellSaving } from "../tell";
import { createCopied } from "./copied";
import "./copies.css";

/**
 * Any number of dishes, copied to another category or menu. Boxes on the cards tick them; while cards are being copied a tap on
 * a card does so too.
 */

const KEY = "m2MultiCardClipboardV1";

let isCopying = false;
/**
 * Replaced at each tick, and kept in the order of ticking, which is also the order of the copied
 * dishes.
 */
let ticked: readonly string[] = [];
const copied = createCopied(KEY);

/**
 * While copying, the answer true tells the click handler that the tap is used up: the card is
 * neither selected nor opened.
 */
export function startCopies(): void {
  itemTapped.fill((id) => {
    if (isCopying) tick(id);
    return isCopying;
  });
  adminModeEnded.listen(endCopying);
  // another order screen of this device has copied something
  onStoreChange(KEY, ({ foreign }) => foreign && redraw());
}

export const isTicked = (id: string) => ticked.includes(id);

/**
 * A box can be ticked before Copy is pressed. Such ticks are kept: with two of them the first
 * press shows "Done Copy (2)".
 */
export function tick(id: string): void {
  ticked = isTicked(id) ? ticked.filter((other) => other !== id) : [...ticked, id];
  redraw();
}

function setCopying(next: boolean): void {
  isCopying = next;
  document.body.classList.toggle("copy-mode", next);
  redraw();
}

/**
 * The ticks go first, as setCopying draws the screen.
 */
function endCopying(): void {
  ticked = [];
  setCopying(false);
}

const counted = (label: string, count: number) => (count > 0 ? `${label} (${count})` : label);

export const copyLabel = () => (isCopying ? counted("Done Copy", ticked.length) : "Copy");

export const pasteLabel = () => counted("Paste", readCopied().length);

/**
 * Stored data may have any shape: no array counts as empty, and entries without an id are dropped.
 * The rest of each item is taken as it is. Label, check and paste all read through here, so their
 * counts agree.
 */
function readCopied(): QuickItem[] {
  const { quickItems } = copied.read();
  const items: unknown[] = Array.isArray(quickItems) ? quickItems : [];
  return items.filter((item): item is QuickItem => isRecord(item) && textOf(item.id) !== "");
}

export const whyNoPaste = () =>
  readCopied().length > 0 ? undefined : "❌ No copied items. Press Copy first.";

export function copyCards(): void {
  if (!isCopying) {
    setCopying(true);
    return;
  }
  // The mode stays on, so the ticking can go on after the message.
  if (ticked.length === 0) {
    showToast("❌ No items selected. Check the small boxes, then press Copy again.", "error");
    return;
  }
  const { items } = currentRecords();
  // An id whose dish has been deleted meanwhile adds nothing: of three ticked, two are copied.
  const chosen = ticked.flatMap((id) => items.find((item) => item.id === id) ?? []);
  if (chosen.length === 0) {
    showToast("❌ Could not read selected item data.", "error");
    return;
  }
  // Whole records and not ids, so they can be pasted into a menu that does not have these dishes.
  copied.write({ _marker: "m2_multi_card_clipboard_v1", quickItems: chosen, copiedAt: Date.now() });
  showToast(`✅ Copied ${chosen.length} item(s).`, "success", { ttlMs: 2_600 });
  endCopying();
}

/** Below the deepest card that is open, as a new dish would stand. */
export async function pasteCards(): Promise<void> {
  // Places deeper than level 3 are passed over: with levels 1 to 4 open, it is the one on level 3.
  // The `!` relies on at least one place of rank 3 or less.
  const place = openPlaces(openPath()).findLast(({ place: { level } }) => rankOf(level) <= 3)!.place;
  if (place.level === "category") {
    showToast("❌ Paste requires an opened level.\nOpen Category/Level first, then paste.", "error");
    return;
  }
  const dishes = readCopied();
  // Made once, outside the edit, which just appends them to the menu it is given.
  const copies = copiesFor(place, dishes, Date.now(), routesAbove(currentRecords(), place));
  const saving = editInPlace(placeOf({ viewId: getState().viewId }), (menu) => ({
    ...menu,
    items: [...menu.items, ...copies],
  }));
  // of another menu this one cannot know what hung below them
  const opens = (item: QuickItem) => getQuickMenu()?.below.has(item.id) || !(isDirect(item) || isAddOn(item));
  // One such dish is enough for the note: something hangs below it in this menu, or it is neither
  // direct nor an add-on.
  const missing = dishes.some(opens) ? "\nWhat belongs to them does not come along: add it here." : "";
  const done = `✅ Pasted ${copies.length} item(s) under ${LEVEL_LABELS[place.level]}.${missing}`;
  // After a failure the selection stays and no level is added.
  if (!(await tellSaving(saving, { done, failed: "❌ Paste failed: " }))) return;
  selectItem(undefined);
  // Adds levels until the one with the copies is on screen: with two shown and copies on level 3,
  // one more.
  showLevel(place);
  // it would paste them once more
  ignoreSecondTap();
}
