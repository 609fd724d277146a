import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { firstText, messageOf } from "../../../base/text";
import type { Menu } from "../../../services/menu/rules/cards/join";
import type { MenuSubmenu } from "../../../services/menu/rules/menu-types";
import { showMessage } from "../../../ui/overlays/dialog";
import { textSizeOf } from "../cards/face";
import { shownPage } from "../flow/flow";
import { getState, redraw } from "../state";
import { isBusy, runOnce } from "./busy";
import { changeMenu, changeSubmenu, saysFailed } from "./save";
import { adminModeEnded } from "./state";

/** The page's name and the size of its texts; of the main menu the size alone. */

interface Entry {
  name: string;
  /** Empty: as large as the view's. */
  size: string;
}

interface Typed {
  place: string;
  entry: Partial<Entry>;
  /** Such a size reads as empty, and would be saved as none. */
  isNoNumber?: boolean | undefined;
}

/** What was typed and is not saved yet, and of which page. It goes with that page. */
let typed: Typed | undefined;
adminModeEnded.listen(() => {
  typed = undefined;
});

function placeOf(): { place: string; page: string | undefined; stored: Entry } {
  const { menu, flow, viewId } = getState();
  const page = shownPage(flow);
  const {
    name = "",
    title = "",
    textSizePx,
    menuFontSize,
    viewFontSize,
  } = (page === undefined ? undefined : menu?.pages[page]) ?? {};
  const { standardCategoryFontSizePx, standardCategoryCardFontSizePx, viewFontSizePx } = menu?.main ?? {};
  const size =
    page === undefined
      ? (standardCategoryFontSizePx ?? standardCategoryCardFontSizePx ?? viewFontSizePx)
      : (textSizePx ?? menuFontSize ?? viewFontSize);
  const stored = { name: firstText(name, title, page), size: `${textSizeOf(size) ?? ""}` };
  return { place: JSON.stringify([viewId, page]), page, stored };
}

/** What somebody has changed, and no more: another one may have renamed the page meanwhile. */
interface Changes {
  name?: string;
  /** Null: as large as the view's. */
  size?: number | null;
}

/** What stands in the fields, and what of it can be saved. */
function getEntry() {
  const { place, page, stored } = placeOf();
  if (typed?.place !== place) typed = undefined;
  const entry = { ...stored, ...typed?.entry };
  const name = entry.name.trim();
  const size = textSizeOf(entry.size);
  const isSize = !typed?.isNoNumber && (entry.size.trim() === "" || size !== undefined);
  const isSound = isSize && (page === undefined || name !== "");
  const changes: Changes = {
    ...(page !== undefined && name !== stored.name && { name }),
    ...(`${size ?? ""}` !== stored.size && { size: size ?? null }),
  };
  return { place, page, entry, changes, canSave: isSound && Object.keys(changes).length > 0 };
}

/** Enter can come before the screen has drawn what was typed. */
function save(): void {
  const { page, changes, canSave } = getEntry();
  if (canSave) void runOnce("submenuTitleSaveBtn", () => savePage(page, changes));
}

export function titleBar(tools: unknown): TemplateResult {
  const { place, page, entry, canSave } = getEntry();
  const type = (field: keyof Entry) => (event: Event) => {
    const { value, validity } = event.target as HTMLInputElement;
    const isNoNumber = field === "size" ? validity.badInput : typed?.isNoNumber;
    typed = { place, entry: { ...typed?.entry, [field]: value }, isNoNumber };
    redraw();
  };
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== "Enter") return;
    event.preventDefault();
    save();
  };
  return html`<div id="submenuTitleBar" class="admin-tray page">
    ${
      page === undefined
        ? nothing
        : html`<input id="submenuTitleInput" dir="auto" placeholder="Submenu name" aria-label="Submenu name" autocomplete="off" .value=${live(entry.name)} @input=${type("name")} @keydown=${onKey} />`
    }
    <label for="submenuTextSizeInput">Text Size</label>
    <input id="submenuTextSizeInput" class="ui-number" type="number" min="8" max="72" step="1" placeholder="auto" .value=${live(entry.size)} @input=${type("size")} @keydown=${onKey} />
    <button type="button" id="submenuTitleSaveBtn" class="admin-save" ?disabled=${!canSave} aria-busy=${isBusy("submenuTitleSaveBtn") ? "true" : nothing} @click=${save}>Save</button>
    ${tools}
  </div>`;
}

/** Without one of their own, categories are as large as the view's texts. */
function withMainSize(menu: Menu, size: number | null): Menu {
  const { kioskMenuData: main } = menu;
  const { standardCategoryFontSizePx, standardCategoryCardFontSizePx, ...automatic } = main;
  const sized = size === null ? automatic : { ...main, standardCategoryFontSizePx: size };
  return { ...menu, kioskMenuData: sized };
}

/** Without one, none of the older fields may give it either. */
function withNameAndSize(submenu: MenuSubmenu, { name, size }: Changes): MenuSubmenu {
  const named = name === undefined ? submenu : { ...submenu, name, title: name };
  if (size === undefined) return named;
  const { menuFontSize, viewFontSize, ...automatic } = named;
  return { ...(size === null ? automatic : named), textSizePx: size };
}

async function savePage(page: string | undefined, changes: Changes): Promise<void> {
  const before = typed;
  try {
    const left = await (page === undefined
      ? changeMenu((menu) => withMainSize(menu, changes.size ?? null))
      : changeSubmenu(page, (submenu) => withNameAndSize(submenu, changes)));
    if (left.length > 0) throw new Error("The submenu is gone.");
  } catch (error) {
    console.warn(page === undefined ? "[MAIN]" : "[SUBMENU]", error);
    const what = page === undefined ? "main menu text size" : "submenu settings";
    await showMessage(saysFailed(error, `❌ Failed to save ${what}.\n${messageOf(error)}`));
    return;
  }
  // what was typed since stays
  if (typed === before) typed = undefined;
  await showMessage(page === undefined ? "✅ Main menu text size saved." : "✅ Submenu settings saved.");
}
