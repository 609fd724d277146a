/*
 * Shows the menu's entries for one chosen group at a time and lets somebody copy an entry to
 * another group or remove it from this one. The choice, the search text and the loaded entries
 * live in the closure of createGroupCheck; handlers change them and then call redraw, and view
 * draws whatever they hold at that moment. Copying and removing run through one path that reports
 * progress, does the work and then reads the group's entries again. The copy menu is the exception
 * to this drawing: it is put into the page directly and takes itself away.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { failureText } from "../../../../services/cloud/branch";
import {
  copyCatalogItemToGroup,
  discoverMenuItemsForGroup,
  getDiscoveredGroups,
  isCatalogWhole,
  removeCatalogItemFromGroup,
} from "../../../../services/kitchen-print/groups";
import {
  type ExtraPrintCatalogEntry,
  type ExtraPrintGroup,
  groupName,
} from "../../../../services/kitchen-print/rules/print-groups";
import { NO_EXTRA_GROUP_ID } from "../../../../services/kitchen-print/rules/printers";
import type { Status } from "../../../../services/printing/views/status";
import { button } from "../../../../ui/controls/button";
import { textField } from "../../../../ui/controls/field";
import { ignoreSecondTap } from "../../../../ui/overlays/second-tap";
import { sign } from "../../../../ui/signs";

/** Longer than the browser itself waits, where it makes a `contextmenu` of a finger that rests: an iPad makes none. */
const REST_MS = 700;

/** Which entries of the menu go to which group. A change counts at once: it is written into the menu. */
export function createGroupCheck({ say }: Status, redraw: () => void) {
  // Removing and copying compare with this id too, so it has to name a group that still exists;
  // reload sees to that.
  let selected = NO_EXTRA_GROUP_ID;
  let search = "";
  // Undefined means not loaded yet, while an empty array is an answer without entries. rows()
  // shows a different text for each.
  let items: ExtraPrintCatalogEntry[] | undefined;
  let hasFailed = false;

  // Takes note of the chosen group before it waits and compares afterwards, so a slow answer for
  // group A cannot fill the list of group B. A rejected reading becomes undefined, so callers see
  // no error from it.
  async function load(): Promise<void> {
    const group = selected;
    const found = await discoverMenuItemsForGroup(group).catch(() => undefined);
    // another group may have been picked meanwhile
    if (group !== selected) return;
    hasFailed = !found;
    items = found ?? items;
    redraw();
  }
  // The entries are dropped before the first redraw, or the former group's rows would stand under
  // the new heading until the answer arrives.
  const pick = (id: string) => {
    selected = id;
    search = "";
    items = undefined;
    redraw();
    void load();
  };
  // A group can vanish from the menu, for instance when its last entry was removed. The choice
  // then falls back to the entries without an extra group before anything is read.
  const reload = () => {
    if (!getDiscoveredGroups().some(({ id }) => id === selected)) selected = NO_EXTRA_GROUP_ID;
    return load();
  };
  // Runs one change of the menu: the first text shows at once, the second after the work and the
  // new reading, the third with the reason if the work fails. A failed new reading does not count
  // as a failed change, because load turns it into a message in the list.
  const change = async (
    texts: [doing: string, done: string, failed: string],
    work: () => Promise<unknown>,
  ) => {
    const [doing, done, failed] = texts;
    say(doing);
    try {
      await work();
      await reload();
      say(done, "ok");
    } catch (error) {
      say(failureText(error, `${failed}: `), "error");
    }
  };
  const remove = (entry: ExtraPrintCatalogEntry) =>
    change(["Removing from group…", "Removed from group.", "Remove failed"], () =>
      removeCatalogItemFromGroup(entry, selected),
    );

  // One timer serves all rows, so a new touch replaces the one that was waiting.
  let resting: ReturnType<typeof setTimeout> | undefined;
  const endRest = () => clearTimeout(resting);
  // Starts the wait for a finger or pen that rests on a row. A mouse is left out because its right
  // button brings a contextmenu event. Lifting the finger ends the wait, and so does
  // pointercancel, which the browser sends when the touch turns into scrolling.
  function awaitRest(event: PointerEvent, entry: ExtraPrintCatalogEntry): void {
    endRest();
    // a slow tap on the trash means that
    if (event.pointerType === "mouse" || (event.target as Element).closest("button")) return;
    resting = setTimeout(() => {
      openCopyMenu(event, entry);
      // the finger is still there, and lets go of what has come under it
      ignoreSecondTap();
    }, REST_MS);
  }

  // Reached from a contextmenu event or from the timer. Ending the wait here keeps the timer from
  // opening the menu again when the browser's own event came first. Preventing the default matters
  // for contextmenu; for a pointerdown of 700 ms ago it no longer has an effect.
  function openCopyMenu(event: MouseEvent, entry: ExtraPrintCatalogEntry): void {
    event.preventDefault();
    endRest();
    // Neither the chosen group nor the one that stands for no extra group can be a target.
    const targets = getDiscoveredGroups().filter(({ id, isNoExtra }) => !isNoExtra && id !== selected);
    if (targets.length === 0) {
      say("No other groups to copy to.", "error");
      return;
    }
    const copy = (id: string) =>
      change(["Saving to menu…", `Copied to ${groupName(id)}.`, "Copy failed"], () =>
        copyCatalogItemToGroup(entry, id),
      );
    showMenu(event, targets, copy);
  }

  return {
    reload,
    view(groups: readonly ExtraPrintGroup[], isMenuRead: boolean, refresh: () => void): TemplateResult {
      const count = groups.filter(({ isNoExtra }) => !isNoExtra).length;
      // May be undefined when the list given here lacks the chosen id; the heading then shows the
      // id itself.
      const group = groups.find(({ id }) => id === selected);
      return html`<p>Right-click an item → <em>Copy to</em> another group (saved to menu cloud). Trash removes it from the current group.</p>
        <div class="printers-bar">
          ${button({ label: "Refresh from menu", sign: "refresh", onTap: refresh })}
          <span>${isMenuRead ? `${count} extra group(s) · search filters as you type` : "Reading the menu…"}</span>
        </div>
        <div class="printers-groups">
          <nav>
            ${groups.map(
              ({ id, name, itemCount, isNoExtra }) => html`<button
                type="button"
                class=${isNoExtra ? "printers-none" : nothing}
                aria-current=${id === selected ? "true" : nothing}
                @click=${() => pick(id)}
              >${name}${itemCount > 0 ? ` (${itemCount})` : nothing}</button>`,
            )}
          </nav>
          <section>
            <h3>${group?.name ?? selected}${group?.isNoExtra ? nothing : html` <small>(${selected})</small>`}</h3>
            ${textField({
              label: "Search",
              name: "kv2-search",
              type: "search",
              value: search,
              placeholder: "Type to filter items…",
              onInput(value) {
                search = value;
                redraw();
              },
            })}
            <ul @pointerup=${endRest} @pointercancel=${endRest}>${rows()}</ul>
          </section>
        </div>`;
    },
  };

  // The order of the checks matters: a failed reading is told before the loading text, and the
  // filter runs only once there are entries.
  function rows() {
    const isNoExtra = selected === NO_EXTRA_GROUP_ID;
    // An empty answer counts as truly empty only if the whole catalog was read. While items is
    // undefined this is false, so the loading text can show.
    const isUnread = items?.length === 0 && !isCatalogWhole();
    if (hasFailed || isUnread) {
      return html`<li class="printers-none">Not every menu could be read. Tap "Refresh from menu" to try again.</li>`;
    }
    if (!items) return html`<li class="printers-none">Loading items from menu…</li>`;
    const shown = filterGroupItems(items, search);
    if (shown.length === 0) {
      const none = isNoExtra
        ? "All menu items have extra print groups assigned."
        : "No menu items tagged with this group yet.";
      return html`<li class="printers-none">${items.length > 0 ? "No items match your search." : none}</li>`;
    }
    return shown.map(
      (entry) => html`<li
        @contextmenu=${(event: MouseEvent) => openCopyMenu(event, entry)}
        @pointerdown=${(event: PointerEvent) => awaitRest(event, entry)}
      >
        <b>${entry.name}</b> <small class="printers-kind">${["modifier", "option"].includes(entry.kind) ? entry.kind : "item"}</small>
        <span>${entry.source}${entry.parent ? ` · on ${entry.parent}` : nothing}</span>
        ${
          isNoExtra
            ? nothing
            : html`<button
                type="button"
                title="Remove from this group"
                aria-label="Remove from group"
                @click=${() => void remove(entry)}
              >${sign("trash")}</button>`
        }
      </li>`,
    );
  }
}

/**
 * Matches a part of the joined text regardless of case and outer blanks: " COLA " finds "Cherry
 * Cola". An empty search is contained in every text and so keeps all entries. As the fields are
 * joined by blanks, a search may also run from the end of one into the next.
 */
function filterGroupItems(items: ExtraPrintCatalogEntry[], search: string): ExtraPrintCatalogEntry[] {
  const query = search.trim().toLowerCase();
  const textOfEntry = ({ name, parent, source, kind, viewId, routeIds }: ExtraPrintCatalogEntry) =>
    [name, parent, source, kind, viewId, ...routeIds].join(" ").toLowerCase();
  return items.filter((entry) => textOfEntry(entry).includes(query));
}

/** Any tap or scroll elsewhere closes the menu. */
function showMenu(
  { clientX, clientY }: MouseEvent,
  targets: readonly ExtraPrintGroup[],
  choose: (groupId: string) => void,
): void {
  // a browser that waits longer tells of the same finger once more
  if (document.querySelector(".printers-menu")) return;
  const menu = document.createElement("div");
  menu.className = "printers-menu";
  // Its signal removes both window listeners at once when the menu closes.
  const closing = new AbortController();
  const close = () => {
    closing.abort();
    menu.remove();
  };
  // Closes first, so the menu is gone before the copying starts and reports.
  const pick = (groupId: string) => {
    close();
    choose(groupId);
  };
  render(
    html`<b>Copy to group</b>
      ${targets.map((group) => html`<button type="button" @click=${() => pick(group.id)}>${group.name}</button>`)}`,
    menu,
  );
  // within Settings, as nothing else takes a tap meanwhile
  document.querySelector(".settings")!.append(menu);
  // The size can be measured only now that the menu is filled and in the page. It stays 10 px off
  // the right edge: at a width of 800, a menu 200 wide opened at 700 is moved to 590.
  menu.style.left = `${Math.min(clientX, innerWidth - menu.offsetWidth - 10)}px`;
  menu.style.top = `${Math.max(0, Math.min(clientY, innerHeight - menu.offsetHeight - 10))}px`;
  const { signal } = closing;
  // A tap inside leaves the menu in place, or its button would be gone before the click arrives.
  const closeOutside = ({ target }: Event) => menu.contains(target as Node) || close();
  menu.addEventListener("contextmenu", (event) => event.preventDefault());
  // Capturing on the window is needed for scroll, which does not bubble from inner elements.
  addEventListener("pointerdown", closeOutside, { capture: true, signal });
  addEventListener("scroll", closeOutside, { capture: true, signal });
}
