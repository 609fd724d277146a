/*
 * Answers a debug request from the parent window with a snapshot of address, branch, view and menu
 * state. It also listens to the brain's events from the start, because the snapshot tells of the
 * latest one.
 */
import { onMessage, sendMessage } from "../../../services/frames/frames";
import { findRestaurantContext } from "../../../services/identity/context";
import { Brain } from "../../../services/menu/brain";
import { type BrainEventDetail, brainEvents } from "../../../services/menu/events";
import { getState } from "../state";

/** Tells a technician at the shell's console what this screen works with. */
export function answerTechnicians(): void {
  // Each event replaces the one before; until the first arrives, the three lastEvt fields are
  // null.
  let last: { news: BrainEventDetail; at: number } | undefined;
  brainEvents.listen((news) => {
    last = { news, at: Date.now() };
  });
  onMessage(() => [parent], {
    "zuriz-ivere:m2:debug-request": ({ requestId = null }) => {
      // Read anew for every request, like the rest of the snapshot. Without a viewId in the
      // address the forced view is null.
      const address = new URLSearchParams(location.search);
      const payload = {
        ts: new Date().toISOString(),
        requestId,
        href: location.href,
        origin: location.origin,
        embedded: { IS_EMBEDDED: true, FORCED_VIEW_ID: address.get("viewId") },
        branch: { restaurantBranch: findRestaurantContext()?.branch ?? null },
        view: { currentViewId: getState().viewId, activeViewIdSafe: Brain.getActiveViewIdSafe() },
        // this screen has one layout, whatever is open
        layout: null,
        context: { activeCategoryId: getState().picks?.path[0] ?? null },
        brain: {
          meta: Brain.getMeta(),
          lastEvt: last?.news.event ?? null,
          lastEvtAt: last?.at ?? null,
          lastEvtDetail: last?.news ?? null,
        },
      };
      // The requestId goes back unchanged, or as null when the request had none.
      sendMessage(parent, "m2:debug-response", { requestId, payload });
    },
  });
}
