/*
 * Draws the section that sets one font family and one text size for the view on screen, and writes
 * both into its menu. Drawing and saving read their values through valuesOf, where what the menu
 * has meets what was handed to form.type. The button, or Enter in the size field, runs apply,
 * which checks the size and then gives editMenu a change built by withFont. View and menu are
 * taken from getState at each drawing and each save, so the section follows whichever view is
 * current.
 */
import { html } from "lit-html";
import { textOf } from "../../../base/text";
import { editMenu } from "../../../services/menu/edit-menu";
import type { Menu } from "../../../services/menu/rules/cards/join";
import { numberField, selectField } from "../../../ui/controls/field";
import { sizeOfView, textSizeOf, USUAL_SIZE } from "../cards/face";
import { type EditorMenu, getState } from "../state";
import { createForm } from "./form";
import type { OpenSection } from "./section";

/**
 * Each value is the exact text kept in viewFontFamily. If one is altered here, views saved with
 * the old text no longer match it and count as not listed.
 */
const FONTS = [
  { value: "Arial, sans-serif", label: "Arial" },
  { value: "'Times New Roman', serif", label: "Times New Roman" },
  { value: "'Courier New', monospace", label: "Courier New" },
  { value: "'Georgia', serif", label: "Georgia" },
  { value: "'Verdana', sans-serif", label: "Verdana" },
  { value: "'Trebuchet MS', sans-serif", label: "Trebuchet MS" },
  { value: "'Impact', sans-serif", label: "Impact" },
  { value: "'Comic Sans MS', cursive", label: "Comic Sans MS" },
  { value: "'Tahoma', sans-serif", label: "Tahoma" },
  { value: "'Lucida Console', monospace", label: "Lucida Console" },
];

/** Of a view for which nobody has chosen one. */
const USUAL_FONT = { value: "", label: "Usual font" };

/** How the cards of the view on screen are written, on all their pages at once. */
export const orderFontSection: OpenSection = ({ redraw }) => {
  const form = createForm<{ font: string; size: string }>(redraw);

  const valuesOf = (menu: EditorMenu) =>
    form.values({
      font: textOf(menu.main.viewFontFamily),
      size: String(sizeOfView(menu.main) ?? USUAL_SIZE),
    });

  const apply = () => {
    // Filled in by write and read through a function, because view and size are settled only then.
    // Passing the string itself would fix the value it has here.
    let applied = "";
    void form.save({
      name: "The order font settings",
      done: "✅ Order font settings applied to this view.",
      saved: () => applied,
      failed: "❌ ",
      async write() {
        const { viewId, menu } = getState();
        // The menu is there because content draws the button and the size field only for a view
        // that has one.
        const { font, size: typed } = valuesOf(menu!);
        const size = textSizeOf(typed);
        // Thrown before editMenu is called, so a size that textSizeOf does not accept leaves the
        // menu as it was.
        if (size === undefined) throw new Error("Please enter a valid font size between 8 and 72.");
        applied = `Applied to view "${viewId}" (${size}px).`;
        // The inner menu is the one editMenu passes in, not the one drawn from, so the change is
        // laid over that one's other fields. The viewId was taken before the wait, so moving to
        // another view meanwhile does not redirect the save.
        const left = await editMenu({ viewId }, (menu) => withFont(menu, font, size));
        if (left.length > 0)
          throw new Error("Somebody has changed the pages of this menu meanwhile. Apply it again.");
      },
    });
  };

  return {
    content: () => {
      const { viewId, views, menu } = getState();
      if (viewId === "" || !menu) {
        return html`<div class="setting-body"><p>Choose a view with a menu first.</p></div>`;
      }
      const font = textOf(menu.main.viewFontFamily);
      // one that is not listed stays until somebody chooses another
      const own = font === "" ? USUAL_FONT : { value: font, label: font };
      // Compared with the stored font, not the one just picked, so the extra entry stays on offer
      // until a listed font is saved.
      const fonts = FONTS.some(({ value }) => value === font) ? FONTS : [own, ...FONTS];
      const values = valuesOf(menu);
      return html`<div class="setting-body setting-row">
        ${selectField({
          label: "Order Font:",
          name: "orderFontSelect",
          value: values.font,
          options: fonts,
          hint: `View: ${views?.find(({ id }) => id === viewId)?.name ?? viewId}`,
          onInput: (next) => form.type({ font: next }),
        })}
        <div @keydown=${(event: KeyboardEvent) => event.key === "Enter" && apply()}>
          ${numberField({
            label: "Font Size:",
            name: "orderFontSizeInput",
            value: values.size,
            after: "px",
            hint: "From 8 to 72",
            onInput: (size) => form.type({ size }),
          })}
        </div>
        ${form.actions({
          id: "applyOrderFontSettingsBtn",
          statusId: "orderFontSettingsStatus",
          label: "Apply to This View",
          onTap: apply,
        })}
      </div>`;
    },
  };
};

/**
 * Builds a new menu and leaves the given one untouched. With size 20, each page gets textSizePx 20
 * in place of its own, and the menu data gets 20 in both of its size fields.
 */
function withFont(menu: Menu, font: string, size: number): Menu {
  const pages = Object.entries(menu.kioskSubmenus).map(([id, page]) => [id, { ...page, textSizePx: size }]);
  // Without a font the spread adds no key, so viewFontFamily stays as the menu has it instead of
  // being overwritten.
  const chosen = {
    viewFontSizePx: size,
    standardCategoryFontSizePx: size,
    ...(font !== "" && { viewFontFamily: font }),
  };
  return {
    ...menu,
    kioskMenuData: { ...menu.kioskMenuData, ...chosen },
    kioskSubmenus: Object.fromEntries(pages),
  };
}
