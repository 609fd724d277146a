/*
 * Shows a board on which the names below a dish are sorted into groups and the dish categories
 * into an order, and saves both to the branch's settings. The state lives in the module's
 * variables, and `draw` renders the whole page from them. `load` reads menus and settings and
 * fills the state; drags and inputs change it; `save` turns it back into the stored form. `lack`
 * blocks editing by button and saving until all has been read, and `changes` tells whether
 * something is unsaved.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { messageOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { UnsentWrite } from "../../services/cloud/branch";
import { readBranchSettings } from "../../services/cloud/branch-settings";
import { getCloud } from "../../services/cloud/client";
import { isRefused } from "../../services/cloud/rules/refused";
import { findRestaurantContext } from "../../services/identity/context";
import { readBranchMenus, readMenusOnDevice } from "../../services/menu/branch-menus";
import { isSame } from "../../services/menu/rules/same";
import { BACK_LATER, mayLoadPage } from "../../services/platform/served";
import { saveKitchenSort } from "../../services/printing/kitchen/sort-settings";
import {
  type KitchenItemCategorySortConfig,
  sanitizeKitchenItemCategorySortConfig,
} from "../../services/printing/rules/kitchen/category-sort";
import { compareNames, normalizeKitchenSortName } from "../../services/printing/rules/kitchen/names";
import {
  getDefaultGroupLabel,
  getNextGroupKey,
  type KitchenOptionalSortConfig,
  sanitizeKitchenOptionalSortConfig,
} from "../../services/printing/rules/kitchen/option-sort";
import { button } from "../../ui/controls/button";
import "../../ui/look";
import { guardEntry } from "../../ui/overlays/unsaved";
import { type Columns, columnsOf, configOf, placeBefore } from "./board";
import { type Catalog, type CatalogEntry, catalogOf } from "./catalog";
import { startDrag } from "./drag";
import "./main.css";

/** In which order the kitchen reads what is chosen for a dish, and the dishes themselves. */

const EMPTY: Catalog = { names: new Map(), categories: new Map() };

let branch = "";
let views = 0;
let catalog = EMPTY;
/** Until then nobody can say that there is nothing. */
let isLoaded = false;
/**
 * Titles and texts for "none" are edited in place in here. Where the names stand is kept in
 * `columns` meanwhile, and `configOf` brings the two together for a save.
 */
let config: KitchenOptionalSortConfig = sanitizeKitchenOptionalSortConfig({});
let columns: Columns = columnsOf([], config);
let order: KitchenItemCategorySortConfig["order"] = [];
let status: { text: string; kind: "success" | "warning" | "error" | "neutral" } = {
  text: "",
  kind: "neutral",
};
/** By group. */
const searches = new Map<string, string>();
/** Why nothing can be saved now; empty when it can. */
let lack = "Branch not loaded.";
let isSaving = false;
/** Unsaved ones. */
let changes = 0;
guardEntry(() => changes > 0);

/**
 * Draws at once, so whatever else should show must be set before the call.
 */
function say(text: string, kind: typeof status.kind = "neutral"): void {
  status = { text, kind };
  draw();
}

async function start(): Promise<void> {
  draw();
  if (!findRestaurantContext()) {
    return say("No login context found. Please login from New Panel first.", "error");
  }
  const { auth } = getCloud();
  // Waits nine seconds at most. A failure or a timeout is swallowed here, because the check of
  // `currentUser` right below decides either way.
  await withLimit(auth.authStateReady(), 9 * SECOND).catch(() => {});
  if (!auth.currentUser) {
    return say(
      "Firebase auth session is not ready. Please login from New Panel then reload this page.",
      "error",
    );
  }
  await load();
}

async function load(): Promise<void> {
  const context = findRestaurantContext();
  // Set before the first message is drawn, so the buttons that change or save are disabled while
  // the branch is read. The early returns leave them so.
  lack = "Branch not loaded.";
  if (!context) return say("Missing branch context. Please login from New Panel first.", "error");
  branch = context.branch;
  // Case, outer blanks and the kind of gap make no difference: " zel main" is recognized too.
  if (branch.trim().toUpperCase().replace(/\s+/g, "_") === "ZEL_MAIN") {
    [catalog, views, order] = [EMPTY, 0, []];
    columns = columnsOf([], config);
    isLoaded = true;
    return say("Kitchen Optional Groups is available for branch stores only.", "warning");
  }
  say("Loading branch cards + M2 customizations...");
  let warning = "";
  const menus = await readBranchMenus().catch((error) => {
    console.warn("[KITCHEN OPTIONAL PAGE] Failed to list views:", messageOf(error));
    warning = isRefused(error)
      ? "No Firestore permission for views, using local cache fallback."
      : "The menus could not be read, so these are the ones of this device.";
    // The "all" is no menu's name: it makes `missing` non-empty, which keeps saving blocked. It is
    // not shown, since the warning is already set when the next check comes.
    return { documents: readMenusOnDevice(), missing: ["all"], views: 1 };
  });
  if (warning === "" && menus.missing.length > 0) {
    warning = `These menus could not be read: ${menus.missing.join(", ")}. Reload before you save.`;
  }
  const settings = await readBranchSettings(branch).catch((error) => {
    console.warn("[KITCHEN OPTIONAL PAGE] Failed to load config:", messageOf(error));
    warning = isRefused(error)
      ? "No Firestore permission for settings; data loaded with local fallback only."
      : "The stored order could not be read. Reload before you change it.";
    // `undefined` marks a failed reading: the board is then drawn with default settings, but
    // `isWhole` below stays false.
    return undefined;
  });
  catalog = catalogOf(menus.documents);
  views = menus.views;
  isLoaded = true;
  seen = settings && sortIn(settings);
  config = sanitizeKitchenOptionalSortConfig(settings?.kitchenOptionalSortConfig);
  columns = columnsOf(catalog.names.values(), config);
  // Needs the categories of the new catalog, so it has to come after `catalogOf`.
  order = sanitizeKitchenItemCategorySortConfig(
    settings?.kitchenItemCategorySortConfig,
    catalog.categories.values(),
  ).order;
  searches.clear();
  // What was not saved is gone from here on, since columns, order and texts have just been
  // replaced.
  changes = 0;
  // a save replaces what is stored: nobody may do that who has not seen all of it
  const isWhole = settings !== undefined && menus.missing.length === 0 && catalog.names.size > 0;
  lack = isWhole ? "" : "Not everything could be read. Tap Reload Branch Data, then save.";
  // Having no names outranks a warning, and a warning outranks success, because the status line
  // holds one message.
  if (catalog.names.size === 0) say("No optional/customization names found for this branch.", "warning");
  else if (warning) say(warning, "warning");
  else say("Loaded successfully.", "success");
}

function edited(): void {
  changes++;
  say("");
}

function addGroupColumn(): void {
  const group = getNextGroupKey([...columns.keys()]);
  // A map keeps the order of insertion, so the new group stands last, and `configOf` stores it in
  // that place.
  columns.set(group, []);
  searches.clear();
  changes++;
  say(`Added ${getDefaultGroupLabel(group)}. Click save to apply.`, "warning");
}

function resetToDefaultGroup(): void {
  const all = [...catalog.names.values()].sort((one, other) => compareNames(one.name, other.name));
  // The groups stay and merely lose their names to the default one. Titles, texts for "none" and
  // the order of categories are not touched.
  columns = new Map([...columns.keys()].map((group) => [group, group === "DEFAULT" ? all : []]));
  searches.clear();
  changes++;
  say("Reset done. Click save to apply.", "warning");
}

/** The stored order that the last reading showed: somebody else may be at work on it. */
let seen: object | undefined;
/** What was last saved here. After a silence nobody knows when the cloud has it. */
let sent: object | undefined;
/**
 * Takes just the two fields that this page writes, so a change to another setting does not look
 * like a foreign order.
 */
const sortIn = ({ kitchenOptionalSortConfig, kitchenItemCategorySortConfig }: Record<string, unknown>) => ({
  kitchenOptionalSortConfig,
  kitchenItemCategorySortConfig,
});

async function save(): Promise<void> {
  isSaving = true;
  say("Saving...");
  const next = configOf(columns, config);
  // Taken before the first wait. If it was 3 and somebody types during the save, `changes` is 4
  // afterwards and the page still counts as unsaved.
  const saved = changes;
  const categories = sanitizeKitchenItemCategorySortConfig({ order }, catalog.categories.values());
  const sort = { kitchenOptionalSortConfig: next, kitchenItemCategorySortConfig: categories };
  const tellSaved = () => {
    seen = sort;
    // what was typed meanwhile stays, and is still to be saved
    if (changes === saved) [config, changes] = [next, 0];
    say(`Saved at ${new Date().toLocaleTimeString()}`, "success");
  };
  try {
    const stored = sortIn((await readBranchSettings(branch)) ?? {});
    // Comparing with `sent` matters after a save that got no answer: it may have arrived since,
    // and would otherwise be taken for somebody else's.
    const isForeign = !isSame(stored, seen) && !isSame(stored, sent);
    // Remembered before the warning, so that a second tap on save finds the same order, takes it
    // for seen and replaces it.
    seen = stored;
    if (isForeign) {
      // Must come before `say`, which draws the button; the reset at the end is not reached from
      // here.
      isSaving = false;
      return say(
        "Somebody else has saved another order meanwhile. Save again to replace it, or reload to see it.",
        "warning",
      );
    }
    // Noted before the write starts, because a write whose outcome stays unknown may still reach
    // the cloud.
    sent = sort;
    await saveKitchenSort(branch, sort);
    tellSaved();
  } catch (error) {
    if (error instanceof UnsentWrite) {
      say(error.message, "warning");
      // The write is still pending, so its outcome is reported when `end` settles. Until then the
      // button is free again, and a further save is possible.
      error.end.then(tellSaved, tellFailure);
    } else tellFailure(error);
  }
  isSaving = false;
  // The message was drawn while `isSaving` was still true; without another drawing the button
  // would stay busy.
  draw();
}

async function leave(): Promise<void> {
  // `replace` leaves no entry in the history, so the browser's back button does not return to this
  // board.
  if (await mayLoadPage(BACK_LATER)) location.replace("new-panel.html");
}

function tellFailure(error: unknown): void {
  console.error("[KITCHEN OPTIONAL PAGE] Save failed:", error);
  if (isRefused(error)) say("Save blocked by Firestore permissions for settings/config.", "error");
  else say(`Save failed: ${messageOf(error)}`, "error");
}

const root = document.createElement("div");
root.className = "board";
document.body.append(root);

function draw(): void {
  // With an empty `lack` the spread adds nothing, and the buttons work. Back and Reload never get
  // it, so a failed reading can be repeated.
  const disabled = lack && { disabled: lack };
  render(
    html`<header>
        <div>
          <h1>Kitchen Optional Groups (Branch)</h1>
          <p>Default source: all branch cards (unique names) + M2 customizations</p>
        </div>
        ${button({ id: "btnBack", label: "Back to New Panel", sign: "back", onTap: () => void leave() })}
        ${button({ id: "btnReload", label: "Reload Branch Data", sign: "refresh", onTap: () => void load() })}
        ${button({ id: "btnAddGroup", label: "Add Group", onTap: addGroupColumn, ...disabled })}
        ${button({ id: "btnReset", label: "Reset to Default", onTap: resetToDefaultGroup, ...disabled })}
        ${button({ id: "btnSave", label: "Save to Kitchen Config", look: "main", busy: isSaving, onTap: () => void save(), ...disabled })}
        <ul>
          <li id="branchPill">Branch: ${branch || "-"}</li>
          <li id="viewsPill">Views: ${views}</li>
          <li id="namesPill">Unique Names: ${catalog.names.size}</li>
          <li id="categoriesPill">CATEGOTY: ${catalog.categories.size}</li>
        </ul>
        <p id="statusLine" class="board-status ${status.kind}" role="status">${status.text}</p>
      </header>
      <main>
        ${
          catalog.names.size > 0
            ? html`<div id="board" class="board-columns">${[...columns].map(([group, column]) => columnView(group, column))}</div>`
            : isLoaded
              ? html`<p id="emptyState" class="board-none">No names found for this branch.</p>`
              : nothing
        }
        ${categoriesView()}
      </main>`,
    root,
  );
}

function columnView(group: string, column: CatalogEntry[]): TemplateResult {
  const query = normalizeKitchenSortName(searches.get(group));
  // Entries that do not match are hidden, not removed, so ranks and the stored order are untouched
  // by a search. It looks at the key and the first three sources.
  const isHidden = ({ key, sources }: CatalogEntry) =>
    query !== "" &&
    !normalizeKitchenSortName(`${key} ${[...sources].slice(0, 3).join(", ")}`).includes(query);
  const shown = column.filter((entry) => !isHidden(entry)).length;
  const text = (
    label: string,
    value: string,
    placeholder: string,
    change: (value: string) => void,
  ) => html`<input
    aria-label=${label}
    placeholder=${placeholder}
    .value=${value}
    @input=${({ target }: Event) => change((target as HTMLInputElement).value)}
  />`;
  const { groupLabels, noneTextByGroup } = config;
  // Returns a handler that writes straight into the given map of `config` and counts every input
  // as a change.
  const keep = (map: Record<string, string>) => (value: string) => {
    map[group] = value;
    edited();
  };
  return html`<section class="board-column">
    <header>
      ${text("Group title", groupLabels[group] ?? getDefaultGroupLabel(group), "", keep(groupLabels))}
      <b>${query === "" ? column.length : `${shown}/${column.length}`}</b>
      ${text("Search group", searches.get(group) ?? "", "Search...", (value) => {
        searches.set(group, value);
        draw();
      })}
      ${text("Printed when there is none", noneTextByGroup[group] ?? "", "If none of these, write...", keep(noneTextByGroup))}
    </header>
    <ol data-zone=${group}>
      ${repeat(
        column,
        ({ key }) => key,
        (entry, at) => html`<li
          data-key=${entry.key}
          ?hidden=${isHidden(entry)}
          @pointerdown=${(event: PointerEvent) => startDrag(event, (zone, before) => moveName(entry, zone, before), edited)}
        >
          <span class="board-grip" aria-hidden="true">⠿</span><b>${entry.name}</b><small>#${at + 1}</small>
          <span>${entry.sources.size > 0 ? `${entry.sources.size} source(s)` : "-"}</span>
        </li>`,
      )}
    </ol>
  </section>`;
}

function moveName(entry: CatalogEntry, zone: string, before: string | undefined): void {
  // The table of categories is a drop zone too, and a name dragged over it must stay where it is.
  if (!columns.has(zone)) return;
  // Runs for each pointer move that hits a zone, so the entry leaves its old column in the same
  // pass that places it in the new one. Replacing values of existing keys does not disturb the
  // loop. The change is counted once, by `edited` at the end of the drag.
  for (const [group, column] of columns) {
    if (group === zone) columns.set(group, placeBefore(column, entry, before));
    else if (column.includes(entry))
      columns.set(
        group,
        column.filter((other) => other !== entry),
      );
  }
  draw();
}

function categoriesView(): TemplateResult {
  const moveRow = (row: (typeof order)[number]) => (zone: string, before: string | undefined) => {
    // The counterpart of the check in `moveName`: a category that is dragged over a group's list
    // is ignored.
    if (zone !== "categories") return;
    order = placeBefore(order, row, before);
    draw();
  };
  return html`<section class="board-categories">
    <h2>Kitchen Item CATEGOTY Order</h2>
    <p>
      Drag rows to control full-item order in Kitchen and Receipt. Data source: all branch views from menu/menustate and
      menu/menustate/m2QuickItems.
    </p>
    <table>
      <thead><tr><th>Rank</th><th>CATEGOTY</th><th>Items</th><th>Sources</th></tr></thead>
      <tbody data-zone="categories">
        ${repeat(
          order,
          ({ key }) => key,
          (row, at) => {
            const known = catalog.categories.get(row.key);
            return html`<tr
              data-key=${row.key}
              @pointerdown=${(event: PointerEvent) => startDrag(event, moveRow(row), edited)}
            >
              <td><span class="board-grip" aria-hidden="true">⠿</span> #${at + 1}</td>
              <td>${known?.name ?? row.name}</td>
              <td>${known?.itemCount ?? 0}</td>
              <td>${known?.sources.size ?? 0}</td>
            </tr>`;
          },
        )}
      </tbody>
    </table>
    ${isLoaded && order.length === 0 ? html`<p id="categoryEmptyState" class="board-none">No categories found for this branch.</p>` : nothing}
  </section>`;
}

// Comes last because `draw` needs `root`, and the variables declared further up must have been
// initialized by then.
void start();
