/*
 * Searches the menu records while somebody types and leads to the dish that is picked. Typing sets
 * a timer, the timer fills the list of hits and redraws the modal, and a tap on a row closes the
 * modal before moving on. The search runs over the current records, while the path to a dish comes
 * from the quick menu, so a hit may have no path. Such a dish opens its form instead of a place in
 * the menu.
 */
import { html } from "lit-html";
import { firstText } from "../../../../base/text";
import {
  findItems,
  LEAST_LETTERS,
  levelBadge,
  pathText,
  pathTo,
} from "../../../../services/menu/rules/editing/find-item";
import { LEVEL_LABELS } from "../../../../services/menu/rules/editing/places";
import type { QuickItem } from "../../../../services/menu/rules/menu-types";
import { levelOf } from "../../../../services/menu/rules/quick/quick-levels";
import { titleOf } from "../../../../services/menu/rules/quick/quick-tree";
import { badge } from "../../../../ui/content/badge";
import { textField } from "../../../../ui/controls/field";
import { openModal } from "../../../../ui/overlays/modal";
import { showToast } from "../../../../ui/overlays/toast";
import { shownLevels } from "../../layout/areas";
import { getQuickMenu } from "../../quick/menu";
import { change, getState } from "../../state";
import { currentRecords } from "../forms/menu";
import { adminModeEnded, selectItem } from "../state";
import "./find-item.css";

/** Leads to any dish of the menu, also to one that shows nowhere any more. */
export function openFindItem(): void {
  let typed = "";
  // Undefined means that no search has run for this text, an empty list that one ran without a
  // hit. The status line tells the two apart.
  let found: QuickItem[] | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  // Shared by dismissal, a picked row and the end of Admin Mode. Stopping the timer keeps a
  // waiting search from redrawing a modal that is closed. It reads unlisten and modal, declared
  // further down, so it must not run before both are set.
  const close = () => {
    clearTimeout(timer);
    unlisten();
    modal.close();
  };
  const unlisten = adminModeEnded.listen(close);
  const search = () => {
    // Spaces at the ends do not count towards the least length. The records are fetched anew for
    // each search, so edits made meanwhile are found.
    found = typed.trim().length < LEAST_LETTERS ? undefined : findItems(typed, currentRecords().items);
    modal.redraw();
  };
  const pick = (item: QuickItem) => {
    close();
    goTo(item);
  };
  // The order matters: without records a search finds nothing either, so the missing data has to
  // be named before "No matching items".
  const status = () => {
    if (!found) return "Type at least 2 characters to search.";
    if (currentRecords().items.length === 0) return "Menu data not loaded yet. Try again in a moment.";
    if (found.length === 0) return "No matching items found.";
    return `${found.length} ${found.length === 1 ? "result" : "results"} — click a row to jump there`;
  };
  const modal = openModal({
    name: "m2AdminItemSearch",
    title: "Find Item",
    size: "medium",
    onDismiss: close,
    // Every key stroke restarts the wait of 180 ms, so "wings" typed quickly leads to one search,
    // not five.
    content:
      () => html`<p>Search by item title, ID, or kitchen text. Results show category and menu path for the current view.</p>
      ${textField({
        name: "m2AdminItemSearchInput",
        label: "Item",
        type: "search",
        placeholder: "e.g. wings, burger, 103...",
        value: typed,
        onInput(value) {
          typed = value;
          clearTimeout(timer);
          timer = setTimeout(search, 180);
        },
      })}
      <p id="m2AdminItemSearchStatus" role="status">${status()}</p>
      <div id="m2AdminItemSearchResults" class="found-items">${found?.map((item) => row(item, pick))}</div>`,
  });
  document.getElementById("m2AdminItemSearchInput")?.focus();
}

function row(item: QuickItem, onPick: (item: QuickItem) => void) {
  const menu = getQuickMenu();
  // Without a menu or a path the row still shows, with "(unknown category)" in both places. The
  // first entry of a path serves as its category.
  const path = menu && pathTo(menu, item);
  const category = path?.[0] ? titleOf(path[0]) : "(unknown category)";
  return html`<button type="button" @click=${() => onPick(item)}>
    <strong>${firstText(item.title, item.name, item.id) || "Item"} ${badge("info", levelBadge(item.level))}</strong>
    <span><b>Category:</b> ${category}</span>
    <span><b>Path:</b> ${path ? pathText(path) : category}</span>
    <span><b>ID:</b> ${item.id}</span>
  </button>`;
}

/** Opens the way to it, as taps would. What no tap reaches opens its form: there it gets a place again. */
function goTo(item: QuickItem): void {
  const menu = getQuickMenu();
  const path = menu && pathTo(menu, item);
  if (path) {
    // Replaces the whole path and empties the chosen options, so nothing picked at the former
    // place is carried over. The dish is selected after that.
    change({ picks: { path: path.map(({ id }) => id), chosen: {} } });
    selectItem(item.id);
    const level = levelOf(item.level) ?? "category";
    const [category] = path;
    // The jump has already happened here. The warning explains why the dish cannot be seen
    // although the path to it is open.
    if (category && !shownLevels(menu, getState().viewId, category.id).includes(level)) {
      const text = `${titleOf(item)} stands on ${LEVEL_LABELS[level]}, which is hidden in ${titleOf(category)}. Tap "+ Level" to see it.`;
      showToast(text, "warning", { ttlMs: 6_500 });
    }
    return;
  }
  showToast("Could not resolve category for this item. Choose a parent that is in the menu.", "warning", {
    ttlMs: 6_500,
  });
  // The form is loaded at this point rather than with the search; if loading fails, the console
  // gets the error.
  import("../forms/item").then(({ editItem }) => editItem(item.id)).catch(console.warn);
}
