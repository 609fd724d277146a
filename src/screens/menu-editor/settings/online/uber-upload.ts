/*
 * Brings the menu of one view to a store at Uber and keeps the progress in one record of this
 * module, which a screen reads and redraws from. An upload loads the menu and settings, compares
 * with what the store has, then sends nothing, the changed items or the whole menu, and at last
 * notes the outcome in the branch's settings. When an answer is late or fails, the same comparison
 * is made again: no difference means that the menu has arrived.
 */
import { messageOf, textOf } from "../../../../base/text";
import { SECOND } from "../../../../base/time";
import { tellIfSlow, withLimit } from "../../../../base/wait";
import { getFirebaseCallableErrorMessage } from "../../../../services/channels/functions";
import type { Unsaid } from "../../../../services/channels/rules/uber/from-cards";
import { aboutView } from "../../../../services/channels/rules/uber/view-menu";
import {
  prepareUberMenu,
  readSettledMenu,
  type UberDifference,
  type UberPublication,
} from "../../../../services/channels/uber-menu";
import {
  askBranchSettings,
  type BranchSettings,
  changeBranchSettings,
} from "../../../../services/cloud/branch-settings";
import { NO_ANSWER } from "../../../../services/cloud/client";
import { isLikelyTransientNetworkError } from "../../../../services/cloud/rules/connection";
import { readDocument, viewPathFor } from "../../../../services/menu/documents";
import type { Place } from "../../../../services/menu/place";
import { byName, joinMenu } from "../../../../services/menu/rules/cards/join";
import type { MenuDocument } from "../../../../services/menu/rules/stock/stock-list";
import { showToast } from "../../../../ui/overlays/toast";

/**
 * A menu on its way to the store at Uber. The platform may take minutes, so this goes on when somebody leaves Settings. What
 * it says of guests comes from the store itself: an answer that got lost says nothing about what they see.
 */
interface UberUpload {
  isRunning: boolean;
  text: string;
  look: string;
  /** Dishes that are simpler there than at the till. */
  unsaid: readonly Unsaid[];
}

/**
 * Replaced as a whole on each change, never altered in place: who holds an earlier `getUpload()`
 * result has to ask again for news.
 */
let upload: UberUpload = { isRunning: false, text: "", look: "", unsaid: [] };
/**
 * Does nothing until a section is shown, so an upload can report without one.
 */
let hearNews = () => {};
/** A failure stays on screen, but not beside what has come of the next try. */
let dropFailure = () => {};

export const getUpload = (): UberUpload => upload;

/** One section at a time shows it. */
export function showUpload(redraw: () => void): void {
  hearNews = redraw;
}

/**
 * Without `look` the earlier one is cleared, so the colour of a warning does not stay on the next
 * step.
 */
export function say(text: string, look = ""): void {
  change({ text, look });
}

/**
 * The record is replaced before the redraw, which would otherwise draw the old one.
 */
function change(patch: Partial<UberUpload>): void {
  upload = { ...upload, ...patch };
  hearNews();
}

interface Store extends Place {
  storeId: string;
}

/** How a sync has ended, as the branch's settings keep it. */
interface Outcome {
  mode: "no_change" | "full_reconcile" | "edit_only";
  status: number | null;
  requestId: string | null;
  changed: number;
  updated: number;
  /**
   * Above 0 makes the whole outcome count as partial: the text is marked as failed and the toast
   * stays.
   */
  failed: number;
  /** Beside the button, and in the message. */
  text: string;
  message: string;
}

/**
 * A failure of `publish` ends here as text and toast; the caller does not get it as an error.
 */
export async function uploadToUber(store: Store): Promise<void> {
  // Nothing is awaited between this check and the mark below, so two quick taps cannot start two
  // uploads.
  if (upload.isRunning) return;
  change({ isRunning: true, unsaid: [] });
  dropFailure();
  try {
    await publish(store);
  } catch (error) {
    console.warn("[UBER MENU]", messageOf(error));
    const text = reasonOf(error, "Failed to upload menu.");
    say(text, "setting-failed");
    dropFailure = showToast(`❌ Failed to upload Uber menu: ${text}`, "error", { place: "top", ttlMs: -1 });
  }
  // Comes after success and failure alike. Text and look stay, so the result can still be read.
  change({ isRunning: false });
}

async function publish(store: Store): Promise<void> {
  const { branch, viewId, storeId } = store;
  say(`Building menu from view "${viewId}"...`);
  const place = { branch, viewId };
  // The settings are read before anything is sent: `keep` compares with them to see what was
  // chosen in the meantime.
  const [documents, view, ofBranch, settings] = await Promise.all([
    readSettledMenu(place),
    readDocument(viewPathFor(place)),
    readDocument(`branches/${branch}`),
    askBranchSettings(branch),
  ]).catch((error) => {
    throw new Error(`Could not load menu for view "${viewId}". ${messageOf(error)}`);
  });
  // Has to come before the sending, or an empty view could replace the menu that guests have.
  refuseEmpty(documents, viewId);
  const about = aboutView(viewId, view.data(), ofBranch.data());
  const menu = await prepareUberMenu(documents, about, { branchCode: branch, storeId });
  try {
    change({ unsaid: menu.unsaid });
    // A failed comparison ends the upload, since without it there is no telling what to send.
    const difference = await telling("Comparing with current Uber menu...", menu.compare()).catch((error) => {
      const reason = reasonOf(error, "Uber does not say which menu it has.");
      throw new Error(`${reason} Nothing was sent: guests keep the menu that they have.`);
    });
    const outcome = await send(menu, difference);
    const isPartial = outcome.failed > 0;
    say(outcome.text, isPartial ? "setting-failed" : "setting-done");
    // The menu is already there by now, so a note that cannot be written only adds a line to the
    // message and does not turn the upload into a failure.
    const note = await keep(store, settings, noteOf(viewId, menu, outcome)).then(
      () => "",
      (error) => `\nOnly the note of it in Settings is missing: ${messageOf(error)}`,
    );
    // -1 keeps the toast until it is dropped, here by the next try; a full success goes after 6.5
    // seconds.
    const ttlMs = isPartial || note ? -1 : 6_500;
    const drop = showToast(outcome.message + note, isPartial ? "error" : "success", { place: "top", ttlMs });
    if (ttlMs < 0) dropFailure = drop;
  } finally {
    menu.close();
  }
}

/**
 * One quick item is enough to pass. Otherwise the cards are joined and counted, and any one part
 * will do: 0 categories, 0 cards and 1 submenu pass.
 */
function refuseEmpty(documents: readonly MenuDocument[], viewId: string): void {
  if (documents.some(({ kind }) => kind === "quickItem")) return;
  const { kioskMenuData, kioskSubmenus } = joinMenu(byName(documents));
  const categories = kioskMenuData.categories?.length ?? 0;
  const cards = kioskMenuData.cards?.length ?? 0;
  const submenus = Object.keys(kioskSubmenus).length;
  if (categories + cards + submenus > 0) return;
  const counts = `(categories=${categories}, cards=${cards}, submenus=${submenus})`;
  throw new Error(`Selected view "${viewId}" has no uploadable menu data ${counts}.`);
}

function send(menu: UberPublication, difference: UberDifference): Promise<Outcome> | Outcome {
  if (!difference.hasChanges) {
    return {
      mode: "no_change",
      status: 200,
      requestId: textOf(difference.requestId) || null,
      changed: 0,
      updated: 0,
      failed: 0,
      text: `No changes detected. ${difference.unchangedCount} item(s) unchanged.`,
      message: "✅ Uber menu already up to date. No changes were sent.",
    };
  }
  // Single updates reach only items that the store already has; added or removed items and a new
  // structure are told as reasons for the full upload.
  return difference.requiresFullUpload ? sendAll(menu, difference) : sendChanged(menu, difference);
}

async function sendAll(menu: UberPublication, difference: UberDifference): Promise<Outcome> {
  const {
    addedItemCount: added,
    removedItemCount: removed,
    changedItemIds,
    structuralDiffDetected,
  } = difference;
  // With 2 added, 0 removed and a changed structure this gives "2 item(s) to add,
  // modifier/category/menu structure changed".
  const reasons = [
    ...(added > 0 ? [`${added} item(s) to add`] : []),
    ...(removed > 0 ? [`${removed} item(s) to remove`] : []),
    ...(structuralDiffDetected ? ["modifier/category/menu structure changed"] : []),
  ].join(", ");
  const doing = `Running full reconcile upload (${reasons || "menu shape changed"})...`;
  say(`${doing} Guests have the earlier menu until it is there.`);
  const { status, requestId } = await untilThere(menu, menu.upload(), doing);
  // There is no status when the comparison, and not the upload's own answer, showed that the menu
  // arrived. The summary then leaves it out.
  const number = typeof status === "number" && Number.isFinite(status) ? status : null;
  const summary = `Full reconcile done${number === null ? "" : ` (status ${number})`}: updated changed, added missing, removed extra. Unchanged entries stayed the same logically.`;
  // 3 changed, 2 added and 1 removed give `changed` 6, while `updated` counts all items of the
  // menu, because all of them were sent.
  return {
    mode: "full_reconcile",
    status: number,
    requestId: textOf(requestId) || null,
    changed: changedItemIds.length + added + removed,
    updated: menu.items,
    failed: 0,
    text: summary,
    message: `✅ ${summary}`,
  };
}

/**
 * Serves as the wait before the first word of delay, as the pause between two questions and as the
 * limit for each: a silent store is asked at most every 20 seconds or so.
 */
const SILENCE = 10 * SECOND;

/** Says what is under way, and after a while what that means for guests. */
function telling<Answer>(doing: string, work: Promise<Answer>): Promise<Answer> {
  say(doing);
  return tellIfSlow(work, SILENCE, () =>
    say(
      `${doing} Uber has not answered yet. Until then guests keep the menu that they have.`,
      "setting-waiting",
    ),
  );
}

/**
 * A platform can have the menu long before it answers, and its answer can get lost. So the store is asked while it is silent
 * and after each failure.
 */
async function untilThere(
  menu: UberPublication,
  sending: ReturnType<UberPublication["upload"]>,
  doing: string,
): ReturnType<UberPublication["upload"]> {
  // Ends the asking once the upload is settled. It is checked again after each comparison, because
  // a late one would write "not answered yet" over the result.
  let isOver = false;
  // Never rejects: a comparison that fails counts as "not known" and is asked again. So only the
  // upload itself can lose the race with an error.
  const asking = new Promise<{ requestId?: string }>((resolve) => {
    const ask = async () => {
      if (isOver) return;
      const found = await withLimit(menu.compare(), SILENCE).catch(() => undefined);
      if (isOver) return;
      if (found && !found.hasChanges)
        return resolve(textOf(found.requestId) ? { requestId: found.requestId! } : {});
      const guests = found
        ? "Guests still have the earlier menu."
        : "It does not say either which menu guests have now.";
      say(`${doing} Uber has not answered yet. ${guests}`, "setting-waiting");
      // Set only after the last question has ended, so two never overlap.
      setTimeout(ask, SILENCE);
    };
    setTimeout(ask, SILENCE);
  });
  try {
    // The first to settle wins. An upload that is overtaken is not cancelled; its later answer is
    // ignored.
    return await Promise.race([sending, asking]);
  } catch (error) {
    // The upload has failed, but perhaps only its answer: one more comparison decides between
    // success and an error that says what guests have.
    const found = await withLimit(menu.compare(), SILENCE).catch(() => undefined);
    if (found && !found.hasChanges) return {};
    const guests = found
      ? "Guests still have the earlier menu."
      : "Which menu guests have now is not known: upload again once Uber answers.";
    throw new Error(`${reasonOf(error, "Failed to upload menu.")} ${guests}`);
  } finally {
    isOver = true;
  }
}

async function sendChanged(menu: UberPublication, difference: UberDifference): Promise<Outcome> {
  const { changedItemIds: ids, unchangedCount } = difference;
  const failures = new Map<string, string>();
  let requestId = "";
  // One after the other; an item that fails is noted and the rest still go.
  for (const [index, id] of ids.entries()) {
    try {
      const doing = `Syncing changed items to Uber (${index + 1}/${ids.length})...`;
      const answer = await telling(doing, menu.update(id));
      // Keeps the first id that is not empty.
      requestId ||= textOf(answer.requestId);
    } catch (error) {
      failures.set(id, reasonOf(error, "Update failed."));
    }
  }
  // only an answer may have got lost
  const found =
    failures.size > 0 ? await withLimit(menu.compare(), SILENCE).catch(() => undefined) : undefined;
  // An item that no longer counts as changed did arrive. With 5 changed and 2 failures, one of
  // which arrived, the summary says "Updated 4/5". If the store cannot be asked, all failures
  // stand.
  for (const id of failures.keys()) if (found && !found.changedItemIds.includes(id)) failures.delete(id);
  const failed = failures.size;
  const updated = ids.length - failed;
  const summary = `Updated ${updated}/${ids.length} changed item(s). ${unchangedCount} unchanged (not touched).`;
  const counts = { changed: ids.length, updated, failed };
  // The id of an update comes first, then that of the comparison, else null.
  const about = { mode: "edit_only", requestId: requestId || textOf(difference.requestId) || null } as const;
  if (failed === 0) {
    const message = `✅ Uber menu synced by edit-only updates.\n\n${summary}`;
    return { ...about, ...counts, status: 204, text: summary, message };
  }
  const text = `${summary} Failed: ${failed}.`;
  const guests = found
    ? "Guests have these as they were before."
    : "Whether guests have these as they are now is not known: upload again once Uber answers.";
  const examples = [...failures].slice(0, 3).map(([id, reason]) => `${id}: ${reason}`);
  const message = `⚠️ Uber item sync completed with partial failures.\n\n${text}\n\nExamples:\n${examples.join("\n")}`;
  return {
    ...about,
    ...counts,
    status: 207,
    text: `${text} ${guests}`,
    message,
  };
}

/** Uber may have taken minutes: which store and menu somebody has chosen since stays. */
function keep({ branch, viewId, storeId }: Store, before: BranchSettings, note: object): Promise<void> {
  // If store A was set at the start and somebody has picked B since, the field differs from
  // `before` and is left out, so B stays. The note is written in any case.
  const used = Object.entries({ uberStoreId: storeId, uberMenuViewId: viewId });
  return changeBranchSettings(branch, (now) => {
    const unchanged = used.filter(([field]) => now[field] === before[field]);
    return { ...Object.fromEntries(unchanged), ...note };
  });
}

/**
 * The counts of items, categories and groups describe the whole menu as prepared, also when only a
 * few items or none were sent.
 */
function noteOf(viewId: string, menu: UberPublication, outcome: Outcome): object {
  return {
    uberMenuLastSyncedAt: Date.now(),
    uberMenuLastStatus: outcome.status,
    uberMenuLastRequestId: outcome.requestId,
    uberMenuLastViewId: viewId,
    uberMenuLastItemsCount: menu.items,
    uberMenuLastCategoriesCount: menu.categories,
    uberMenuLastModifierGroupsCount: menu.groups,
    uberMenuLastSyncMode: outcome.mode,
    uberMenuLastChangedItemsCount: outcome.changed,
    uberMenuLastUpdatedItemsCount: outcome.updated,
    uberMenuLastFailedItemsCount: outcome.failed,
  };
}

/** The browser's words for a lost connection are not for staff. */
function reasonOf(error: unknown, fallback: string): string {
  // An error that carries `details` is not taken for a lost connection, even if it looks like one,
  // so its own message is shown.
  const isLost =
    isLikelyTransientNetworkError(error) && !(error instanceof Error && "details" in error && error.details);
  return isLost ? NO_ANSWER : getFirebaseCallableErrorMessage(error, fallback);
}
