import { html } from "lit-html";
import { currentTime } from "../../../../base/clock";
import { messageOf, textOf } from "../../../../base/text";
import { readBranchSettings } from "../../../../services/cloud/branch-settings";
import { getRestaurantContext } from "../../../../services/identity/context";
import { readBranchMenus, readMenusOnDevice, renamePrep } from "../../../../services/menu/branch-menus";
import {
  followStock,
  readStockSettings,
  renameStockMark,
  saveStock,
  stockChanged,
} from "../../../../services/menu/out-of-stock";
import {
  readStockMarks,
  type StockMarks,
  withoutQuantity,
} from "../../../../services/menu/rules/stock/out-of-stock";
import {
  type Duration,
  keyOf,
  markOf,
  type StockChange,
} from "../../../../services/menu/rules/stock/stock-changes";
import {
  listStock,
  type MenuDocument,
  type StockRow,
} from "../../../../services/menu/rules/stock/stock-list";
import { psRequirePin } from "../../../../services/permissions/shell-gate";
import { button } from "../../../../ui/controls/button";
import { tabs } from "../../../../ui/controls/tabs";
import { askConfirm, askText } from "../../../../ui/overlays/dialog";
import { openModal } from "../../../../ui/overlays/modal";
import { guardEntry } from "../../../../ui/overlays/unsaved";
import { sign } from "../../../../ui/signs";
import "./page.css";
import { durationOf, findRows, nameOf, PAGE, stockRows } from "./rows";

const TABS = [
  {
    value: "categoryItems",
    label: "Category / Items",
    kinds: ["category", "item"],
    empty: "No M2 categories or Level 1 items found.",
  },
  {
    value: "submenu",
    label: "Submenu",
    kinds: ["submenu"],
    empty: "No category-opened Level 1 submenus found in M2.",
  },
  { value: "prep", label: "Prep", kinds: ["prep"], empty: "No prep values found in this branch." },
] as const;

/** Stays while the shell is open: a kitchen mostly calls the same kind of thing. */
let tab: (typeof TABS)[number] = TABS[0];

/** What the branch has run out of. All that is ticked goes out with Save, whatever else others have marked meanwhile. */
export async function openOutOfStock(): Promise<void> {
  const approval = await psRequirePin("stock", { reason: "Prep Out of Stock", action: "prepOutOfStock" });
  if (!approval) return;
  const { branch } = getRestaurantContext();
  const readMarks = () => readStockMarks(readStockSettings(branch), currentTime());
  const endFollowing = followStock(branch);

  let documents: MenuDocument[] = readMenusOnDevice();
  let marks: StockMarks = readMarks();
  let all: Record<keyof StockMarks, StockRow[]> = listStock(documents, marks);
  /** These keep their places. What other menus add comes below them: a finger may be on its way. */
  const places = new Map(
    Object.values(all)
      .flat()
      .map((row, at) => [nameOf(row), at]),
  );
  const placeOf = (row: StockRow) => places.get(nameOf(row)) ?? places.size;
  /** What was ticked or chosen here and is not saved yet; empty for "can be had again". */
  let drafts = new Map<string, Duration | "">();
  let search = "";
  let drawn = PAGE;
  let status = "Loading out-of-stock values...";
  let isError = false;
  let isBusy = false;
  let renaming = "";
  /** A store at a delivery platform has no word for what has sold out. */
  let hasStore = false;

  const say = (text: string, isFailure = false) => {
    status = text;
    isError = isFailure;
    modal.redraw();
  };
  const sayLoaded = (missing: readonly string[] = []) => {
    const count = (kinds: readonly (keyof StockMarks)[], of: (kind: keyof StockMarks) => number) =>
      kinds.reduce((sum, kind) => sum + of(kind), 0);
    const active = (kind: keyof StockMarks) => Object.keys(marks[kind]).length;
    const lacks = missing.length > 0 ? ` These menus could not be read: ${missing.join(", ")}.` : "";
    say(
      `Loaded ${count(tab.kinds, (kind) => all[kind].length)} ${tab.label.toLowerCase()} item(s). Active here: ${count(tab.kinds, active)}. Active total: ${count(["category", "item", "submenu", "prep"], active)}.${lacks}`,
      missing.length > 0,
    );
  };
  const load = async () => {
    say("Loading out-of-stock values...");
    try {
      const menus = await readBranchMenus();
      documents = menus.documents;
      takeMarks();
      sayLoaded(menus.missing);
    } catch (error) {
      say(`Failed to load out-of-stock values: ${messageOf(error)}`, true);
    }
  };
  const takeMarks = () => {
    marks = readMarks();
    all = listStock(documents, marks);
    modal.redraw();
  };

  const draftOf = (row: StockRow) => drafts.get(nameOf(row));
  const choose = (row: StockRow, duration: Duration | "") => {
    const mark = markOf(marks, row);
    const isAsBefore = duration === (mark ? durationOf(mark) : "");
    if (isAsBefore) drafts.delete(nameOf(row));
    else drafts.set(nameOf(row), duration);
    modal.redraw();
  };
  const save = async () => {
    const changes = Object.values(all)
      .flat()
      .flatMap((row): StockChange | [] => {
        const duration = draftOf(row);
        if (duration === undefined) return [];
        const { kind, id, label } = row;
        return { kind, id, label, ...(duration && { duration }) };
      });
    // what is ticked while this is on its way goes out with the next one
    const sent = drafts;
    drafts = new Map();
    isBusy = true;
    say("Saving...");
    try {
      const outcome = await saveStock(changes);
      takeMarks();
      if (outcome === "saved") sayLoaded();
      else say("This device goes by it now. The others hear of it once the connection is back.", true);
    } catch (error) {
      // a part of it may have been saved all the same
      takeMarks();
      for (const row of Object.values(all).flat()) {
        const duration = sent.get(nameOf(row));
        if (duration !== undefined && draftOf(row) === undefined) choose(row, duration);
      }
      say(`Failed to save: ${messageOf(error)}`, true);
    }
    isBusy = false;
    modal.redraw();
  };
  const clearAll = () => {
    const out = shownRows().filter((row) => markOf(marks, row) || draftOf(row));
    for (const row of out) choose(row, "");
    const found = `${out.length} found ${out.length === 1 ? "entry" : "entries"}`;
    const which = search.trim() === "" ? `All ${tab.label.toLowerCase()} entries` : found;
    say(`${which} marked as available. Click Save to apply.`);
  };
  const rename = async (row: StockRow) => {
    const title = "New prep name (applies to all cards in this branch):";
    const entry = await askText({ title, value: row.label, emptyText: "Prep name cannot be empty." });
    if (entry === undefined) return;
    // how much of it a dish needs says the dish
    const next = withoutQuantity(entry);
    if (next === row.label) return say("No changes made.");
    const message = `Rename prep "${row.label}" to "${next}" for all cards in branch "${branch}"?`;
    if (!(await askConfirm({ title: "Rename", message }))) return;
    renaming = nameOf(row);
    say(`Renaming "${row.label}" to "${next}"...`);
    try {
      const names = { kind: "prep", from: row.id, to: next } as const;
      // a dish under the new name must not be on sale for a moment
      const keepMark = () => renameStockMark({ ...names, keepsOld: true });
      const renamed = await renamePrep(keyOf("prep", row.id), next, keepMark);
      const { values, documents: count, later, failed } = renamed;
      if (later.length + failed.length === 0) await renameStockMark(names);
      const draft = draftOf(row);
      drafts.delete(nameOf(row));
      if (draft !== undefined) drafts.set(nameOf({ ...row, id: next }), draft);
      places.set(nameOf({ ...row, id: next }), placeOf(row));
      await load();
      const news = [
        `Renamed to "${next}". Updated ${values} prep value(s) in ${count} document(s).`,
        later.length > 0 && `Once the connection is back, these menus have it, too: ${later.join(", ")}.`,
        failed.length > 0 &&
          `These still say "${row.label}": ${failed.join(", ")}. Rename it there once more.`,
      ];
      say(news.filter(Boolean).join(" "), later.length + failed.length > 0);
    } catch (error) {
      say(`Failed to rename prep: ${messageOf(error)}`, true);
    }
    renaming = "";
    modal.redraw();
  };

  const shownRows = () =>
    findRows(all, tab.kinds, search).sort((one, other) => placeOf(one) - placeOf(other));

  const drawOn = ({ currentTarget }: Event) => {
    const { scrollTop, clientHeight, scrollHeight } = currentTarget as HTMLElement;
    if (scrollTop + 2 * clientHeight < scrollHeight || drawn >= shownRows().length) return;
    drawn += PAGE;
    modal.redraw();
  };

  const unsaved = guardEntry(() => drafts.size > 0);
  const close = async () => {
    if (!(await unsaved.mayDiscard())) return;
    unsaved.end();
    endFollowing();
    stopListening();
    modal.close();
  };
  const modal = openModal({
    title: "Out Of Stock",
    subtitle: `Branch ${branch}`,
    size: "wide",
    onDismiss: () => void close(),
    content() {
      const rows = shownRows();
      return html`<div id="prepOutOfStockOverlay" class="stock">
        <nav ?inert=${renaming !== ""}>
          ${tabs({
            label: "Kind",
            options: TABS,
            chosen: tab.value,
            onChoose(value) {
              drawn = PAGE;
              tab = TABS.find((each) => each.value === value) ?? TABS[0];
              sayLoaded();
            },
          })}
          <label class="ui-input stock-search">
            <span class="ui-input-unit">${sign("search")}</span>
            <input
              type="search"
              autofocus
              placeholder="Find ${tab.label.toLowerCase()}..."
              aria-label="Find"
              @input=${({ target }: Event) => {
                search = (target as HTMLInputElement).value;
                drawn = PAGE;
                modal.redraw();
              }}
            />
          </label>
          ${button({ label: "Refresh", title: "Refresh list", sign: "refresh", onTap: () => void load() })}
        </nav>
        <p class=${isError ? "stock-status error" : "stock-status"} role="status">${status}</p>
        <ul @scroll=${drawOn}>
          ${
            rows.length === 0
              ? html`<li class="stock-none">${search.trim() ? "Nothing is called so." : tab.empty}</li>`
              : stockRows({
                  rows: rows.slice(0, drawn),
                  marks,
                  drafts,
                  renaming,
                  choose,
                  rename: (row) => void rename(row),
                })
          }
        </ul>
        <footer>
          ${button({ label: "Clear All", onTap: clearAll })}
          <p>${hasStore ? "What is out of stock can still be ordered at Uber: mark it there, too." : ""}</p>
          ${button({
            label: "Save",
            look: "main",
            busy: isBusy,
            onTap: () => void save(),
            ...(drafts.size === 0 && { disabled: "Nothing has been changed." }),
            ...(renaming !== "" && { disabled: "A name is being changed." }),
          })}
        </footer>
      </div>`;
    },
  });
  const stopListening = stockChanged.listen(takeMarks);
  readBranchSettings(branch).then(
    ({ uberStoreId }) => {
      hasStore = textOf(uberStoreId) !== "";
      modal.redraw();
    },
    () => {},
  );
  await load();
}
