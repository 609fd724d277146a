/*
 * Opens the editor for a dish, a size or a category, whether new, changed or pasted. Edits run
 * through set, which replaces the form, clears the errors and redraws. On saving, check and
 * isMeant can hold the save back, change computes the new records, and finish shows the result.
 * opened is the item that was there before, if any, and mode decides whether a save changes that
 * record or adds one under newId.
 */
import { html, nothing } from "lit-html";
import { timedId } from "../../../../base/ids";
import { moneyText, toCents } from "../../../../base/money";
import { readTypedAmount } from "../../../../base/typed-amount";
import { extraPrinters } from "../../../../services/kitchen-print/extra-printers";
import { renameStockMark } from "../../../../services/menu/out-of-stock";
import { itemDraft, withItemDraft } from "../../../../services/menu/rules/editing/drafts";
import {
  checkItem,
  type ItemErrors,
  type ItemForm,
  isSoldByTap,
  itemFields,
  itemFormOf,
  newItemForm,
  routesAbove,
  typedIn,
  withItemForm,
  withRoutes,
  withRoutesBelow,
} from "../../../../services/menu/rules/editing/item-form";
import {
  LEVEL_LABELS,
  type MenuPlace,
  openPlaces,
  placeBelow,
} from "../../../../services/menu/rules/editing/places";
import type { QuickItem, QuickLevel } from "../../../../services/menu/rules/menu-types";
import { type QuickRecords, withQuickRecord } from "../../../../services/menu/rules/quick/quick-changes";
import { isAddOn, rankOf } from "../../../../services/menu/rules/quick/quick-levels";
import { checkBox } from "../../../../ui/controls/choices";
import { numberField, textField } from "../../../../ui/controls/field";
import { askConfirm } from "../../../../ui/overlays/dialog";
import { showToast } from "../../../../ui/overlays/toast";
import { moveCard } from "../../layout/arrange";
import { readItemFont } from "../../menu/item-font";
import { showLevel } from "../arrange/levels";
import { lostText } from "../delete/lost";
import { keepInView, openNewItem } from "../open-item";
import { selectItem } from "../state";
import { clipboardButtons } from "./clipboard";
import { openEditor } from "./editor";
import { currentRecords, hasMenu, openPath } from "./menu";
import { newHomes, ownPlace, placeFields } from "./place-fields";
import { knownRoutes } from "./routes";
import { starNote } from "./star-note";

/** The form of a dish, a size or a category. Where it belongs, the open menu says: a name and a price are enough. */

interface Cell {
  level: QuickLevel;
  gridId: string;
  cell: number;
}

/** Below what is open, for the header's button. */
export function addItem(): void {
  // The last place is taken without a test, so openPlaces must give at least one down to rank 3.
  openForm({ form: newForm(offeredPlaces().at(-1)!.place) });
}

/**
 * A new item starts with the printer routes of what stands above it; moveTo relies on that.
 */
const newForm = (place: MenuPlace): ItemForm => ({
  ...newItemForm(place),
  routes: routesAbove(currentRecords(), place),
});

/** Deeper ones are made from their own cells. */
const offeredPlaces = () => openPlaces(openPath()).filter(({ place }) => rankOf(place.level) <= 3);

export function addItemInCell(cell: Cell): void {
  // The place comes from the cell's own level, which may lie deeper than what offeredPlaces lets
  // through.
  openForm({ form: newForm(placeBelow(openPath(), cell.level)), cell });
}

export function editItem(id: string): void {
  const opened = currentRecords().items.find((item) => item.id === id);
  if (!opened) {
    showToast("❌ Item not found.", "error");
    return;
  }
  openForm({ form: itemFormOf(opened), opened });
}

const LEVELS: readonly { value: QuickLevel; label: string }[] = [
  { value: "category", label: "Yellow (Category)" },
  { value: "level1", label: "Blue (Submenu 1)" },
  { value: "level2", label: "Green (Submenu 2)" },
  { value: "level3", label: "Red (Submenu 3)" },
];

/** Deeper levels are offered only to what stands there already. */
function levelsFor(level: QuickLevel) {
  return rankOf(level) <= 3 ? LEVELS : [...LEVELS, { value: level, label: LEVEL_LABELS[level] }];
}

type Mode = "new" | "edit" | "copy";

const WORDS: Record<Mode, { title: string; save: string; done: string }> = {
  new: { title: "+ Add Item", save: "Save", done: "✅ Item saved." },
  edit: { title: "Edit Item", save: "Update", done: "✅ Item updated." },
  copy: { title: "Paste Item Copy", save: "Save Copy", done: "✅ Item saved." },
};

function openForm({ form: start, opened, cell }: { form: ItemForm; opened?: QuickItem; cell?: Cell }): void {
  if (!hasMenu()) return;
  const levels = levelsFor(start.place.level);
  const own = ownPlace(start.place, currentRecords().items);
  // For an edit this list is empty unless a dish has lost its category; then it holds the
  // categories it could go to. The item's own place is added when no offered place shares its
  // level, so an intact dish sees just where it stands.
  const around = opened ? newHomes(start.place, currentRecords().items) : offeredPlaces();
  // a cell of another level was tapped
  const offered = around.some(({ place }) => place.level === start.place.level)
    ? around
    : [...around, ...own];
  // made once: a second try must not make a second dish
  const newId = timedId("itm", Date.now(), 6);
  let mode: Mode = opened ? "edit" : "new";
  let form = start;
  let errors: ItemErrors = {};
  let isUnfolded = false;
  const set = (patch: Partial<ItemForm>) => {
    form = { ...form, ...patch };
    errors = {};
    editor.redraw();
  };
  // Routes follow a new item to its new place as long as they equal those from above. With routes
  // "a,b" from the old category and "c" at the new one, an untouched form gets "c"; had somebody
  // unticked "b", "a" would stay. Order counts in the comparison.
  const moveTo = (place: MenuPlace) => {
    const above = (home: MenuPlace) => routesAbove(currentRecords(), home);
    const isAsAbove = mode === "new" && form.routes.join() === above(form.place).join();
    set({ place, ...(isAsAbove && { routes: above(place) }) });
  };
  const field = (name: "title" | "price" | "prep" | "printToKitchen" | "printToKitchenSecondLanguage") => ({
    value: form[name],
    onInput: (value: string) => set(typedIn(form, name, value)),
  });

  // Handed both to the editor and to lostText, so it must compute new records from menu and do
  // nothing else.
  const change = (menu: QuickRecords) => {
    if (mode === "edit" && opened) {
      const changed = withQuickRecord(menu, "items", opened.id, (stored) => {
        if (!stored) throw new Error("Item not found. It was deleted on another device.");
        return withItemForm(stored, { opened, form });
      });
      // A category's routes hold for what stands below it, so they are carried down as well. The
      // test uses the level the item had when opened, not the one now in the form.
      return rankOf(opened.level) === 0 ? withRoutesBelow(changed, { opened, form }) : changed;
    }
    // New items and copies take the card font in use now. A missing size or weight is left out of
    // the record instead of being stored as undefined.
    const { size: fontSize, weight: fontWeight } = readItemFont();
    const font = { ...(fontSize && { fontSize }), ...(fontWeight && { fontWeight }) };
    return withQuickRecord(menu, "items", newId, () => ({ id: newId, ...itemFields(form), ...font }));
  };

  const editor = openEditor({
    name: "quickAddItem",
    prefix: "quickAdd",
    size: "large",
    title: () => WORDS[mode].title,
    saveLabel: () => WORDS[mode].save,
    done: () => WORDS[mode].done,
    failed: "❌ Failed to save: ",
    refused: { action: "save_quick_item", where: "m2QuickItems" },
    // Compares identity: set makes a new object, so a letter typed and deleted again still counts
    // as a change.
    isChanged: () => form !== start,
    check() {
      // Keeps the errors for the next drawing; an empty object means that the form may be saved.
      errors = checkItem(form);
      return Object.keys(errors).length === 0;
    },
    async isMeant() {
      // Asks just when an edit has an effect that lostText can name. New items and copies give ""
      // and are saved without a question.
      const effect = opened && mode === "edit" ? lostText(change, opened.id) : "";
      if (effect === "") return true;
      return askConfirm({
        title: "Update Item",
        message: `Update this item?${effect}`,
        confirmLabel: "Update",
        dangerous: true,
      });
    },
    // A copy leaves the opened item under its old name, so its stock mark stays too.
    prepare: async () => mode === "edit" && takeStockMark(start, form),
    change,
    // An edit ends once its level is shown. For a new item or a copy the tapped cell is claimed,
    // then a category is opened, while anything else is kept in view.
    finish() {
      selectItem(undefined);
      showLevel(form.place);
      if (mode === "edit") return;
      takeCell(form.place, newId, cell);
      if (form.place.level === "category") openNewItem(newId);
      else keepInView(newId);
    },
    tools() {
      const { copy, paste } = clipboardButtons("item", {
        read: () => (form.title.trim() === "" ? undefined : itemDraft(form)),
        onCopied: () => editor.redraw(),
        paste(draft) {
          // From here on a save adds a record under newId, even if the form was opened for an
          // existing item, which stays untouched.
          mode = "copy";
          const known = knownRoutes().map(({ id }) => id);
          // whole: a dish that was pasted over an extra is none
          form = withItemDraft(form, draft, known);
          // Reads the form that the line above has just replaced, so the routes from above are
          // those of its present place. Going through set also clears the errors and redraws once
          // for both steps.
          set({ routes: withRoutes(form.routes, routesAbove(currentRecords(), form.place)) });
        },
      });
      return html`${paste}${copy}`;
    },
    // The price hint shows how a typed amount was read and falls back to chargedFor when there is
    // nothing to tell. The box for direct ordering is left out for categories and add-ons.
    content: () => html`
      ${placeFields({
        name: "quickItem",
        place: form.place,
        levels,
        levelLabel: "Level (color)",
        offered,
        items: currentRecords().items,
        error: errors.parents,
        isUnfolded,
        hints: true,
        onUnfold(next) {
          isUnfolded = next;
          editor.redraw();
        },
        onChange: moveTo,
      })}
      ${starNote(form)}
      ${
        currentRecords().items.length === 0
          ? html`<p>A menu begins with a category, such as "Burgers". Its dishes come next.</p>`
          : nothing
      }
      <div class="menu-name">
        ${textField({ name: "quickItemTitle", label: "Title", placeholder: "Item name", error: errors.title ?? "", hint: oneOf(form), ...field("title") })}
        ${numberField({ name: "quickItemPrice", label: "Price", placeholder: "0", before: "$", error: errors.price, hint: readAs(form.price) || chargedFor(form), ...field("price") })}
      </div>
      ${form.place.level === "category" || isAddOn(form) ? nothing : directBox(form, set)}
      <div class="menu-kitchen">
        ${textField({
          name: "quickItemPrep",
          label: "Prep (Special Box)",
          placeholder: "e.g. 103",
          hint: "Shown in Kitchen special box (optional).",
          ...field("prep"),
        })}
        ${textField({
          name: "quickItemKitchen",
          label: "Kitchen Text (printToKitchen)",
          placeholder: "e.g. 103 wings",
          hint: "Optional. Leave empty to print the Title in kitchen. If you don’t want the title printed, enter the exact kitchen text you want instead.",
          ...field("printToKitchen"),
        })}
        ${textField({
          name: "quickItemKitchenSecond",
          label: "Kitchen Text (second language, print only)",
          placeholder: "e.g. 103 alitas",
          hint: "Print-only field. Kitchen on-screen cards still use primary text.",
          ...field("printToKitchenSecondLanguage"),
        })}
      </div>
      ${extraPrinters(knownRoutes(), form.routes, (routes) => set({ routes }))}
      ${form.place.level === "category" ? html`<p class="ui-field-note">This holds for all dishes of the category.</p>` : nothing}`,
  });
  document.getElementById("quickItemTitle")?.focus();
}

/** "7,50" is right in many countries; whoever types it sees what it was taken for. */
function readAs(typed: string): string {
  // "7.50" holds digits and a point alone, so it gives "", as does text that cannot be read.
  // "7,50" fails that pattern and is shown as the amount it was taken for.
  const price = readTypedAmount(typed);
  return price === undefined || /^[\d.]*$/.test(typed) ? "" : moneyText(toCents(price));
}

/** Else somebody types the whole price of the large one, and its guest pays for both; or waits for a category to be sold. */
const chargedFor = ({ place }: ItemForm) => {
  if (place.level === "category") return "Only its dishes are sold.";
  return rankOf(place.level) > 1 ? "Added to the dish's price." : "";
};

/** Else "Oat milk" takes the place of "Large", and its guest pays for one of them. */
const oneOf = (form: ItemForm) =>
  rankOf(form.place.level) > 1 && !isAddOn(form)
    ? "Guests have one item of each level. Extras that go together are a Customization."
    : "";

function directBox(form: ItemForm, set: (patch: Partial<ItemForm>) => void) {
  return checkBox({
    label: "Add Direct To Cart",
    hint: "Only items with this box can be ordered by a tap.",
    checked: isSoldByTap(form),
    // The box shows what isSoldByTap makes of the whole form, while a tap writes isDirect alone.
    onChange: (isDirect) => set({ isDirect }),
  });
}

/** What has sold out stays so under its new name: marks go by names. */
async function takeStockMark(before: ItemForm, { title, place }: ItemForm): Promise<void> {
  // A change from "Wings" to "Hot Wings" moves the mark; spaces around the new title do not count.
  // The kind follows the level now in the form.
  const [from, to] = [before.title, title.trim()];
  if (from !== to)
    await renameStockMark({ kind: place.level === "category" ? "category" : "item", from, to });
}

/** A new card stands where somebody has tapped, if it still belongs there. */
function takeCell(place: MenuPlace, id: string, cell: Cell | undefined): void {
  // Without a tapped cell, or when the form moved the item to another level, the card is left
  // where the layout puts it.
  if (!cell || cell.level !== place.level) return;
  // Not awaited: the item is saved by now, so a failure costs its position alone and is just
  // logged.
  moveCard(cell.gridId, { id }, cell.cell, "quick_add_item_cell").catch((error) =>
    console.warn("[ADMIN] The new card takes another cell:", error),
  );
}
