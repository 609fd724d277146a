import type { TemplateResult } from "lit-html";
import { messageOf } from "../../../base/text";
import { followView } from "../../../services/menu/configs";
import type { Place } from "../../../services/menu/place";
import { rowsNote } from "../../../ui/content/rows";

/** The menu whose hours a section shows, followed while they are on screen. */
export interface MenuOnScreen {
  place(): Place;
  /** Its document, once it is read. */
  view(): Record<string, unknown> | undefined;
  /** Unless the one before is in use. */
  show(viewId: string): void;
  /** In place of its hours until then. */
  note(): TemplateResult;
  end(): void;
}

export function menuOnScreen(
  branch: string,
  {
    isInUse,
    forget,
    hearNews,
  }: {
    /** While something is typed or under way for it: it stays then, whatever is chosen on another device. */
    isInUse(): boolean;
    /** What was shown for another one. */
    forget(): void;
    hearNews(): void;
  },
): MenuOnScreen {
  let viewId = "";
  let view: Record<string, unknown> | undefined;
  let failure: string | undefined;
  let stop = () => {};
  const follow = () => {
    stop();
    view = undefined;
    failure = undefined;
    forget();
    stop = followView(
      { branch, viewId },
      (fields) => {
        view = fields;
        failure = undefined;
        hearNews();
      },
      (error) => {
        failure = messageOf(error);
        hearNews();
      },
    );
  };
  return {
    place: () => ({ branch, viewId }),
    view: () => view,
    show(next) {
      if (next === viewId || isInUse()) return;
      viewId = next;
      follow();
    },
    note() {
      const state = failure === undefined ? "loading" : "failed";
      return rowsNote({ state, message: failure ?? "", retry: follow }, "")!;
    },
    end: () => stop(),
  };
}
