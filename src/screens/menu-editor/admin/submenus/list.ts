/*
 * Shows a modal with the submenus of the chosen view, where a person can filter, open, delete and
 * join them. The rows come first from the menu held in the state, then from readMenu() after a
 * pause, and anew after each finished delete, join or refresh. These values live in variables of
 * openSubmenuList(), and a change to them is seen only once modal.redraw() has run the content
 * function again. Delete, join and refresh share one busy slot and so exclude one another, while
 * opening a submenu closes the modal and leaves the rest to jumpTo().
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { pause } from "../../../../base/pause";
import { naturalOrder } from "../../../../base/text";
import { SECOND } from "../../../../base/time";
import { withLimit } from "../../../../base/wait";
import { refreshMenuFromFirestore } from "../../../../services/menu/menus";
import { getBranchSafe } from "../../../../services/menu/place";
import { leadsOf, nameOfSubmenu } from "../../../../services/menu/rules/cards/doubles";
import type { Menu } from "../../../../services/menu/rules/cards/join";
import { button } from "../../../../ui/controls/button";
import { type Modal, openModal } from "../../../../ui/overlays/modal";
import { showToast } from "../../../../ui/overlays/toast";
import { shownPage } from "../../flow/flow";
import { takeMenu } from "../../menu/menu";
import { getState } from "../../state";
import { readMenu } from "../save";
import { deleteSubmenu } from "./delete";
import { joinDoubles } from "./join";
import { jumpTo } from "./jump";
import { whatLeads } from "./says";
import "./submenus.css";

/** All submenus of the view: to find one among a hundred, open it, delete it, and join those that exist twice. */

interface Row {
  id: string;
  name: string;
  cards: number;
  /**
   * True where another row has the same name once runs of whitespace count as one space and case
   * is ignored: "Hot  Tea" and "hot tea" are doubles.
   */
  isDouble: boolean;
  opened: string;
}

/** They stand in the first frame, and the rest in the pause after it. */
const IN_SIGHT = 10;

export function openSubmenuList(): void {
  // Both are taken once, so read() stays with this view for as long as the modal is open; the page
  // on screen is asked for anew each time through shown().
  const { viewId, menu } = getState();
  const shown = () => shownPage(getState().flow);
  // those on screen stand at once; others may have changed them meanwhile
  let rows = menu && rowsOf({ kioskMenuData: menu.main, kioskSubmenus: menu.pages }, shown());
  // Also the sign of the first loading: aria-busy below compares with this very text, so the two
  // must change together.
  let note = "Loading...";
  let sought = "";
  // The key of the work under way: a submenu's id, "refresh" or "merge". Empty means that none
  // runs.
  let busy = "";
  let standing = IN_SIGHT;

  const read = async () => {
    try {
      rows = rowsOf(await readMenu(viewId), shown());
      note = "No submenus in this view.";
    } catch (error) {
      console.warn("[SUBMENU LIST]", error);
      // Dropping the rows lets body() show the failure in place of a list that could not be
      // confirmed.
      rows = undefined;
      note = "Failed to load submenus.";
    }
    modal.redraw();
  };
  /** One at a time, as each changes what the next would be about. */
  const run = (key: string, work: () => Promise<unknown>) => async () => {
    // A tap during other work is dropped and not queued: while "merge" runs, Delete on a row does
    // nothing.
    if (busy !== "") return;
    busy = key;
    modal.redraw();
    await work();
    // Freed before read(), whose redraw then shows the buttons at rest together with the new rows.
    busy = "";
    await read();
  };
  const refresh = async () => {
    try {
      await withLimit(refreshMenuFromFirestore({ branch: getBranchSafe(), viewId }), 10 * SECOND);
      takeMenu();
    } catch (error) {
      // Caught here, so that run() still gets to free the busy slot and read the rows again.
      console.warn("[SUBMENU LIST] Not refreshed:", error);
      showToast("The cloud does not answer. These are the submenus that this device knows.", "warning");
    }
  };
  const open = (id: string) => {
    modal.close();
    jumpTo(id);
  };
  const remove = async ({ id, name }: Row) => {
    // Only the answer "shown" closes the list. After any other it stays open, and run() reads its
    // rows anew.
    if ((await deleteSubmenu(id, name)) === "shown") modal.close();
  };

  const row = (entry: Row): TemplateResult => {
    const { id, name, cards, isDouble, opened } = entry;
    const isCurrent = id === shown();
    const marks = `${isDouble ? " | duplicated name" : ""}${isCurrent ? " | current" : ""}`;
    return html`<li class=${isCurrent ? "submenu-quick-list-row current" : "submenu-quick-list-row"}>
      <div><b dir="auto">${name}</b><small>${id} | ${cards} card(s)${marks}</small><small dir="auto">${opened}</small></div>
      ${button({ label: "Open", look: "soft", onTap: () => open(id) })}
      ${button({ label: "Delete", sign: "trash", look: "delete", busy: busy === id, onTap: run(id, () => remove(entry)) })}
    </li>`;
  };
  const body = () => {
    const text = sought.trim().toLowerCase();
    // The line break keeps a match from running across the end of the name into the id: "Tea" with
    // the id "t1" is not found by "eat". An empty filter finds every row.
    const found = rows?.filter(({ id, name }) => `${name}\n${id}`.toLowerCase().includes(text)) ?? [];
    if (found.length > 0) return html`<ul>${repeat(found.slice(0, standing), ({ id }) => id, row)}</ul>`;
    return html`<p class="submenu-quick-list-empty">${rows?.length ? "No matching submenus." : note}</p>`;
  };
  const seek = ({ currentTarget }: Event) => {
    sought = (currentTarget as HTMLInputElement).value;
    modal.redraw();
  };

  // The functions above use this constant before it is set, which works because they run on taps,
  // on input or after the pause. The content function must not touch it while drawing, as
  // openModal() may not have returned yet.
  const modal: Modal = openModal({
    title: "Submenus in current view",
    size: "medium",
    name: "submenuQuickList",
    onDismiss: () => modal.close(),
    content: () => html`<div class="submenu-quick-list-tools">
        <input id="submenuQuickListFilterInput" type="search" autocomplete="off" autofocus placeholder="Filter submenus..." aria-label="Filter submenus..." @input=${seek} />
        ${button({ id: "submenuQuickListRefreshBtn", label: "Refresh", sign: "refresh", busy: busy === "refresh", onTap: run("refresh", refresh) })}
        ${button({ id: "submenuQuickListMergeBtn", label: "Merge Duplicates", title: "Merge exact duplicate submenu names in this view", busy: busy === "merge", onTap: run("merge", joinDoubles) })}
      </div>
      <div id="submenuQuickListBody" aria-busy=${rows || note !== "Loading..." ? nothing : "true"}>${body()}</div>`,
  });
  void pause().then(() => {
    // Lifted before read() starts, so the whole known list is on screen while the stored one is
    // being fetched.
    standing = Number.POSITIVE_INFINITY;
    modal.redraw();
    return read();
  });
}

/** The one on screen first. */
function rowsOf(menu: Menu, shown: string | undefined): Row[] {
  const leads = leadsOf(menu);
  // Counted over all submenus first, as the first of two doubles cannot be known as one until the
  // second has been seen.
  const names = new Map<string, number>();
  const nameKey = (name: string) => name.replace(/\s+/g, " ").toLowerCase();
  const all = Object.entries(menu.kioskSubmenus).map(([id, submenu]) => {
    const name = nameOfSubmenu({ ...submenu, id });
    names.set(nameKey(name), (names.get(nameKey(name)) ?? 0) + 1);
    return { id, name, cards: submenu.cards?.length ?? 0, opened: whatLeads(leads.get(id)) };
  });
  return all
    .map((entry) => ({ ...entry, isDouble: names.get(nameKey(entry.name))! > 1 }))
    .sort((one, other) => {
      // If only the first of the two is on screen, this gives 0 - 1 = -1 and puts it ahead. If
      // neither is, the 0 passes the choice on to the names.
      return Number(other.id === shown) - Number(one.id === shown) || naturalOrder(one.name, other.name);
    });
}
