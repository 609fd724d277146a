import { createHook } from "../../../base/hook";
import { createSignal } from "../../../base/signal";
import type { QuickItem, QuickLevel } from "../../../services/menu/rules/menu-types";
import { findGroup } from "../../../services/menu/rules/quick/quick-tree";
import type { CardOnScreen } from "../menu/tools";
import { getQuickMenu } from "../quick/menu";
import { redraw } from "../state";

/** What the tools of Admin Mode share. */

/**
 * Fires however Admin Mode ends, also for an order that the shell opens: whatever still stands over the screen goes then,
 * without a question.
 */
export const adminModeEnded = createSignal();

/** Before anything else of a tap on a dish or category. True when it meant something of its own, as while cards are copied. */
export const itemTapped = createHook<[id: string], boolean>();

/** A new card is to stand in this cell. */
export const emptyCellTapped = createHook<[cell: { level: QuickLevel; gridId: string; cell: number }]>();

let selected: string | undefined;

/** The dish or category that was tapped last: the header's tools work on it. */
export function getSelectedItem(): QuickItem | undefined {
  return selected === undefined ? undefined : itemOf({ id: selected });
}

/** A dish or category, or the add-on that a card belongs to. Nothing for an option: that has the form of its group. */
export function itemOf({ id, group = id }: Pick<CardOnScreen, "id" | "group">): QuickItem | undefined {
  const menu = getQuickMenu();
  return menu && (menu.items.get(group) ?? findGroup(menu, group)?.addOn);
}

export function selectItem(id: string | undefined): void {
  if (selected === id) return;
  selected = id;
  redraw();
}

/** For a technician who tries a menu out: with this in the address, what the cloud refuses shows on this device only. */
export function mayStayHere(): boolean {
  const address = new URLSearchParams(location.search);
  const isOn = (name: string) => address.get(name) === "1";
  return isOn("allowLocal") && !isOn("requireCloud") && !isOn("cloud");
}
