import { naturalOrder, textOf } from "../../../../base/text";
import { formatViewOptionLabel, type View } from "../../../../services/menu/views";
import { getState } from "../../state";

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

const optionOf = (view: View, mark = "") => ({ value: view.id, label: formatViewOptionLabel(view) + mark });

/** The first of these that is set and still there. */
export function chosenView(views: readonly View[] | undefined, ...stored: unknown[]): string {
  const isThere = (id: string) => id !== "" && (!views || views.some((view) => view.id === id));
  return [...stored.map(textOf), getState().viewId].find(isThere) ?? "main";
}
