import { html, type TemplateResult } from "lit-html";
import { naturalOrder, textOf } from "../../../base/text";
import { changeBranchSettings } from "../../../services/cloud/branch-settings";
import { getMenuState } from "../../../services/menu/menus";
import { formatViewOptionLabel, type View } from "../../../services/menu/views";
import { getState } from "../state";

/** All menus of the branch, those of the order screen first. The one that is in use stays, also when it is not listed. */
export function allViewOptions(views: readonly View[] | undefined, chosen: string) {
  const known = views ?? getState().views ?? [];
  const all = known.some(({ id }) => id === chosen) ? known : [...known, { id: chosen, name: chosen }];
  const isQuick = ({ systemType }: View) => systemType === "m2";
  return [...all]
    .sort(
      (one, other) =>
        Number(isQuick(other)) - Number(isQuick(one)) ||
        naturalOrder(formatViewOptionLabel(one), formatViewOptionLabel(other)),
    )
    .map((view) => optionOf(view, view.systemType ? ` [${view.systemType}]` : ""));
}

/** Guests who order by themselves read menus of cards. One of another kind that they already have stays chosen. */
export function cardViewOptions(views: readonly View[] | undefined, chosen: string) {
  const known = (views ?? getState().views ?? []).filter(
    ({ id, systemType }) => systemType === "new_panel" || id === chosen,
  );
  const all = known.some(({ id }) => id === chosen) ? known : [{ id: chosen, name: chosen }, ...known];
  return all.map((view) => optionOf(view));
}

/** Online they have the menu of the counter, too, which a restaurant makes first. */
export function onlineViewOptions(views: readonly View[] | undefined, chosen: string) {
  const listed = cardViewOptions(views, chosen);
  const others = (views ?? []).filter(({ id }) => !listed.some(({ value }) => value === id));
  return [...listed, ...others.map((view) => optionOf(view))];
}

const optionOf = (view: View, mark = "") => ({ value: view.id, label: formatViewOptionLabel(view) + mark });

/** The first of these that is set and still there. */
function chosenView(views: readonly View[] | undefined, ...stored: unknown[]): string {
  const isThere = (id: string) => id !== "" && (!views || views.some((view) => view.id === id));
  return [...stored.map(textOf), getState().viewId].find(isThere) ?? "main";
}

/** Why the hours below are not those of the menu that guests have by now. */
export function stillShown(
  options: readonly { value: string; label: string }[],
  shown: string,
  chosen: string,
) {
  const nameOf = (id: string) => options.find(({ value }) => value === id)?.label ?? id;
  return shown === chosen
    ? {}
    : {
        error: `"${nameOf(chosen)}" is chosen by now. Below is still "${nameOf(shown)}", until it is saved.`,
      };
}

/** Hours belong to a menu. Saved before there is one, they would be a view that no list shows. */
export function noMenuYet(branch: string, views: readonly View[] | undefined): TemplateResult | undefined {
  if (views?.length !== 0 || getMenuState({ branch, viewId: "main" })) return undefined;
  return html`<div><p class="setting-note">There is no menu yet, and the hours belong to one. Make it first: in Admin Mode, "Add View".</p></div>
    <div></div>`;
}

/** The menu that guests at the kiosks have. */
export function kioskViewOf(views: readonly View[] | undefined, settings: Record<string, unknown>): string {
  return chosenView(views, settings.kioskViewId, "main");
}

/**
 * A list of views whose choice is saved at once. It holds on this page from the tap on: the copy of the settings follows a
 * moment later, and a menu that is sent out in between would be another one.
 */
export function viewChoice(branch: string, field: string, redraw: () => void) {
  let picked: string | undefined;
  let last = "";
  return {
    current(
      views: readonly View[] | undefined,
      settings: Record<string, unknown>,
      ...others: unknown[]
    ): string {
      if (settings[field] === picked) picked = undefined;
      return picked ?? chosenView(views, settings[field], ...others);
    },
    /** Fails as a save does, and then the choice is taken back: days later it would undo a newer one. */
    async pick(viewId: string): Promise<void> {
      picked = viewId;
      last = viewId;
      redraw();
      try {
        // a slow cloud may come to an earlier choice after the last one
        await changeBranchSettings(branch, () => (viewId === last ? { [field]: viewId } : undefined));
      } catch (error) {
        // another one may have been chosen since
        if (picked === viewId) picked = undefined;
        redraw();
        throw error;
      }
    },
  };
}
