import { isRecord, recordOf, textOf } from "../../../../base/text";
import type { MenuSubmenu } from "../menu-types";
import type { CopiedCards } from "./copies";

/** Copied cards as devices keep them and hand them to other windows and programs. */
export interface CardCopy extends CopiedCards {
  /** The newest copy counts. */
  copiedAt: number;
  from: { branch: string; viewId: string };
}

export const COPY_MARK = "pos_card_clipboard";

/** Where the copy was taken, by the names that are stored. */
export interface CopyMeta {
  sourceBranch: string;
  sourceViewId: string;
  sourceNavigation: "main" | "submenu";
  sourceSubmenuId: string;
}

export function recordOfCopy({ cards, submenus, copiedAt }: Omit<CardCopy, "from">, meta: CopyMeta | object) {
  return { cards, submenus, _marker: COPY_MARK, _ts: copiedAt, _meta: meta };
}

/** Anybody can have written it: only cards and submenus that are sound come along. Nothing when it is no copy. */
export function readCopyRecord(value: unknown, now: number): CardCopy | undefined {
  const { cards, submenus, _ts, _meta }: Record<string, unknown> = Array.isArray(value)
    ? { cards: value }
    : recordOf(value);
  if (!Array.isArray(cards)) return undefined;
  const pages = Object.entries(recordOf(submenus)).flatMap(([id, submenu]): [string, MenuSubmenu][] => {
    if (id === "" || !isRecord(submenu)) return [];
    return [[id, { ...submenu, id, cards: soundCards(submenu.cards) }]];
  });
  const { sourceBranch, sourceViewId } = recordOf(_meta);
  return {
    cards: soundCards(cards),
    submenus: Object.fromEntries(pages),
    // the clock may have been set back since
    copiedAt: Math.min(now, typeof _ts === "number" ? _ts : 0),
    from: { branch: textOf(sourceBranch), viewId: textOf(sourceViewId) },
  };
}

function soundCards(cards: unknown): CopiedCards["cards"] & MenuSubmenu["cards"] {
  const areRecords = (list: unknown) => list == null || (Array.isArray(list) && list.every(isRecord));
  const isSound = (card: unknown) =>
    isRecord(card) && typeof card.id === "string" && card.id.trim() !== "" && areRecords(card.options);
  return (Array.isArray(cards) ? cards : []).filter(isSound);
}
