import { html, type TemplateResult } from "lit-html";
import { currentTime } from "../../../../base/clock";
import { messageOf, textOf } from "../../../../base/text";
import { SECOND } from "../../../../base/time";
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
import { keyOf, markOf } from "../../../../services/menu/rules/stock/stock-changes";
import type { StockRow } from "../../../../services/menu/rules/stock/stock-list";
import { psRequirePin } from "../../../../services/permissions/shell-gate";
import { button } from "../../../../ui/controls/button";
import { tabs } from "../../../../ui/controls/tabs";
import { askConfirm, askText } from "../../../../ui/overlays/dialog";
import { openModal } from "../../../../ui/overlays/modal";
import { showToast } from "../../../../ui/overlays/toast";
import { guardEntry } from "../../../../ui/overlays/unsaved";
import { sign } from "../../../../ui/signs";
import {
  changesOf,
  choose,
  findRows,
  nameOf,
  type OpenList,
  openList,
  withNews,
  withRenamed,
  withUnsaved,
} from "./list";
import "./page.css";
import { PAGE, stockRows } from "./rows";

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

/** The open page. What is ticked on it, its list says. */
interface Page {
  branch: string;
  list: OpenList;
  search: string;
  /** How many rows are drawn. */
  drawn: number;
  status: { text: string; isError: boolean };
  isSaving: boolean;
  /** A store at a delivery platform has no word for what has sold out. */
  hasStore: boolean;
  isClosed: boolean;
  redraw(): void;
}

interface Renaming {
  page: Page;
  row: StockRow;
  next: string;
}

/** One after another, as each reads the menus anew. They go on when the page is closed, and tell the next one. */
let renamings: readonly Renaming[] = [];
let latest: Page;
// those that wait would be lost with the shell
guardEntry(() => renamings.length > 0);

/** What the branch has run out of. All that is ticked goes out with Save, whatever else others have marked meanwhile. */
export async function openOutOfStock(): Promise<void> {
  const approval = await psRequirePin("stock", { reason: "Prep Out of Stock", action: "prepOutOfStock" });
  if (!approval) return;
  const { branch } = getRestaurantContext();
  const endFollowing = followStock(branch);
  const page: Page = {
    branch,
    list: openList(readMenusOnDevice(), readMarks(branch)),
    search: "",
    drawn: PAGE,
    status: { text: "", isError: false },
    isSaving: false,
    hasStore: false,
    isClosed: false,
    redraw: () => modal.redraw(),
  };
  latest = page;
  const unsaved = guardEntry(() => page.list.drafts.size > 0);
  const close = async () => {
    if (!(await unsaved.mayDiscard())) return;
    page.isClosed = true;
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
    content: () => view(page),
  });
  const stopListening = stockChanged.listen(() => takeMarks(page));
  readBranchSettings(branch).then(
    ({ uberStoreId }) => {
      page.hasStore = textOf(uberStoreId) !== "";
      page.redraw();
    },
    () => {},
  );
  await load(page);
}

const readMarks = (branch: string) => readStockMarks(readStockSettings(branch), currentTime());

function change(page: Page, list: OpenList): void {
  page.list = list;
  page.redraw();
}

const takeMarks = (page: Page) => change(page, withNews(page.list, { marks: readMarks(page.branch) }));

function say(page: Page, text: string, isError = false): void {
  page.status = { text, isError };
  page.redraw();
}

/**
 * Also to who has closed the page at once, or sees the next renaming there. What nobody has to do anything about goes after
 * `ttlMs`.
 */
function sayUnsaved(page: Page, text: string, ttlMs = -1): void {
  say(page, text, true);
  if (page.isClosed || renamings.length > 1) showToast(`Out of Stock: ${text}`, "error", { ttlMs });
}

function sayLoaded(page: Page, missing: readonly string[] = []): void {
  const { marks } = page.list;
  const found = findRows(page.list, tab.kinds, "").length;
  const active = (kinds: readonly (keyof StockMarks)[]) =>
    kinds.reduce((sum, kind) => sum + Object.keys(marks[kind]).length, 0);
  const lacks = missing.length > 0 ? ` These menus could not be read: ${missing.join(", ")}.` : "";
  say(
    page,
    `Loaded ${found} ${tab.label.toLowerCase()} item(s). Active here: ${active(tab.kinds)}. Active total: ${active(["category", "item", "submenu", "prep"])}.${lacks}`,
    missing.length > 0,
  );
}

async function load(page: Page): Promise<void> {
  say(page, "Loading out-of-stock values...");
  try {
    const { documents, missing } = await readBranchMenus();
    change(page, withNews(page.list, { documents, marks: readMarks(page.branch) }));
    sayLoaded(page, missing);
  } catch (error) {
    say(page, `Failed to load out-of-stock values: ${messageOf(error)}`, true);
  }
}

const LATER = "This device goes by it now. The others hear of it once the connection is back.";

async function save(page: Page): Promise<void> {
  const { drafts } = page.list;
  const changes = changesOf(page.list);
  // what is ticked while this is on its way goes out with the next one
  page.list = { ...page.list, drafts: new Map() };
  page.isSaving = true;
  say(page, "Saving...");
  try {
    const outcome = await saveStock(changes);
    takeMarks(page);
    if (outcome === "saved") sayLoaded(page);
    else sayUnsaved(page, LATER, 30 * SECOND);
  } catch (error) {
    // a part of it may have been saved all the same
    takeMarks(page);
    page.list = withUnsaved(page.list, drafts);
    sayUnsaved(page, `Failed to save: ${messageOf(error)}`);
  }
  page.isSaving = false;
  page.redraw();
}

function clearAll(page: Page): void {
  const { marks, drafts } = page.list;
  const out = shownRows(page).filter((row) => markOf(marks, row) || drafts.get(nameOf(row)));
  page.list = out.reduce((list, row) => choose(list, row, ""), page.list);
  const found = `${out.length} found ${out.length === 1 ? "entry" : "entries"}`;
  const which = page.search.trim() === "" ? `All ${tab.label.toLowerCase()} entries` : found;
  say(page, `${which} marked as available. Click Save to apply.`);
}

async function rename(page: Page, row: StockRow): Promise<void> {
  const title = "New prep name (applies to all cards in this branch):";
  const entry = await askText({ title, value: row.label, emptyText: "Prep name cannot be empty." });
  if (entry === undefined) return;
  // how much of it a dish needs says the dish
  const next = withoutQuantity(entry);
  if (next === row.label) return say(page, "No changes made.");
  const message = `Rename prep "${row.label}" to "${next}" for all cards in branch "${page.branch}"?`;
  if (!(await askConfirm({ title: "Rename", message }))) return;
  renamings = [...renamings, { page, row, next }];
  if (renamings.length > 1) return say(page, `Queued "${row.label}" → "${next}".`);
  while (renamings[0]) {
    await renameNow(renamings[0]);
    renamings = renamings.slice(1);
    latest.redraw();
  }
}

async function renameNow({ row, next }: Renaming): Promise<void> {
  const waiting = renamings.length - 1;
  say(latest, `Renaming "${row.label}" to "${next}"...${waiting > 0 ? ` (${waiting} queued)` : ""}`);
  try {
    const names = { kind: "prep", from: row.id, to: next } as const;
    // a dish under the new name must not be on sale for a moment
    const keepMark = () => renameStockMark({ ...names, keepsOld: true });
    const renamed = await renamePrep(keyOf("prep", row.id), next, keepMark);
    const { values, documents: count, later, failed } = renamed;
    // it can have sold out meanwhile
    await renameStockMark({ ...names, keepsOld: later.length + failed.length > 0 });
    latest.list = withRenamed(latest.list, row, next);
    await load(latest);
    const news = [
      `Renamed to "${next}". Updated ${values} prep value(s) in ${count} document(s).`,
      later.length > 0 && `Once the connection is back, these menus have it, too: ${later.join(", ")}.`,
      failed.length > 0 && `These still say "${row.label}": ${failed.join(", ")}. Rename it there once more.`,
    ];
    const tell = later.length + failed.length > 0 ? sayUnsaved : say;
    tell(latest, news.filter(Boolean).join(" "));
  } catch (error) {
    sayUnsaved(latest, `Failed to rename prep: "${row.label}" → "${next}". ${messageOf(error)}`);
  }
}

const shownRows = ({ list, search }: Page) => findRows(list, tab.kinds, search);

function drawOn(page: Page, { currentTarget }: Event): void {
  const { scrollTop, clientHeight, scrollHeight } = currentTarget as HTMLElement;
  if (scrollTop + 2 * clientHeight < scrollHeight || page.drawn >= shownRows(page).length) return;
  page.drawn += PAGE;
  page.redraw();
}

function view(page: Page): TemplateResult {
  const { list, search, status } = page;
  const rows = shownRows(page);
  // one that is opened meanwhile is free: a dish can run out before the last name is changed
  const rests = renamings.some((renaming) => renaming.page === page);
  return html`<div id="prepOutOfStockOverlay" class="stock">
    <nav ?inert=${rests}>
      ${tabs({
        label: "Kind",
        options: TABS,
        chosen: tab.value,
        onChoose(value) {
          page.drawn = PAGE;
          tab = TABS.find((each) => each.value === value) ?? TABS[0];
          sayLoaded(page);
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
            page.search = (target as HTMLInputElement).value;
            page.drawn = PAGE;
            page.redraw();
          }}
        />
      </label>
      ${button({ label: "Refresh", title: "Refresh list", sign: "refresh", onTap: () => void load(page) })}
    </nav>
    <p class=${status.isError ? "stock-status error" : "stock-status"} role="status">${status.text}</p>
    <ul @scroll=${(event: Event) => drawOn(page, event)}>
      ${
        rows.length === 0
          ? html`<li class="stock-none">${search.trim() ? "Nothing is called so." : tab.empty}</li>`
          : stockRows({
              ...list,
              rows: rows.slice(0, page.drawn),
              // a name that another one becomes is about to stand for both
              renaming: renamings.flatMap(({ row, next }) => [nameOf(row), nameOf({ ...row, id: next })]),
              choose: (row, duration) => change(page, choose(page.list, row, duration)),
              rename: (row) => void rename(page, row),
            })
      }
    </ul>
    <footer>
      ${button({ label: "Clear All", onTap: () => clearAll(page) })}
      <p>${page.hasStore ? "What is out of stock can still be ordered at Uber: mark it there, too." : ""}</p>
      ${button({
        label: "Save",
        look: "main",
        busy: page.isSaving,
        onTap: () => void save(page),
        ...(list.drafts.size === 0 && { disabled: "Nothing has been changed." }),
        ...(rests && { disabled: "A name is being changed." }),
      })}
    </footer>
  </div>`;
}
