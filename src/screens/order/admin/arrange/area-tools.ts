/*
 * Fills the hook for what is drawn on each area. Every area gets the corner, whose class tells the
 * drag code to resize and not to move; all but the category's also get their number. From level 2
 * on a star shows whether a choice there is required, and a tap on it saves the opposite.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { requireLevel } from "../../../../services/menu/edits/required-levels";
import type { QuickLevel } from "../../../../services/menu/rules/menu-types";
import { editingSign } from "../../../../ui/editing-signs";
import { sign } from "../../../../ui/signs";
import { areaTools } from "../../menu/tools";
import { getState } from "../../state";
import { tellSaving } from "../tell";

/** What stands on each area in Admin Mode: its name, its star, and the corner by which it is pulled larger. */
export function startAreaTools(): void {
  areaTools.fill(({ level }, isRequired) => {
    return html`${level === "category" ? nothing : levelMark(level, isRequired)}
      <span class="m2p-resize-handle" title="Pull to resize">${editingSign("resize")}</span>`;
  });
}

function levelMark(level: QuickLevel, isRequired: boolean): TemplateResult {
  // The number is the last character of the id, "level3" giving 3, so this holds for one digit.
  return html`<span class="level-mark">
    Level <b>${level.slice(-1)}</b>${level === "level1" ? nothing : star(level, isRequired)}
  </span>`;
}

function star(level: QuickLevel, isRequired: boolean): TemplateResult {
  const name = `Level ${level.slice(-1)}`;
  const title = isRequired
    ? `Required: must choose an item from ${name} before Add to Cart`
    : `Optional: click to make ${name} required`;
  // The opposite of what was drawn, not of what is stored at the time of the tap.
  const toggle = () => tellSaving(requireLevel({ viewId: getState().viewId }, level, !isRequired));
  return html`<button
    type="button"
    class="m2p-required-badge"
    title=${title}
    aria-label=${title}
    aria-pressed=${isRequired ? "true" : "false"}
    @click=${toggle}
  >${sign("star")}</button>`;
}
