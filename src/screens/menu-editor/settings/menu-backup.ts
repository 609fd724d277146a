/*
 * Offers two actions on a chosen menu, overwriting its backup copy and putting that copy back.
 * Both go through run, which lets one work at a time and turns whatever is thrown into a status
 * line. The state lives in the closure for as long as the section is open, and each change of it
 * needs a redraw to be seen. Both actions fix their menu first and confirm the password before
 * they write anything.
 */
import { html } from "lit-html";
import { messageOf } from "../../../base/text";
import { UnsentWrite } from "../../../services/cloud/branch";
import { backUpMenu, readBackup, restoreMenu } from "../../../services/menu/backup";
import { readMenu } from "../../../services/menu/branch-menus";
import { MaybeSavedError } from "../../../services/menu/edit-menu";
import { SAVED_LATER } from "../../../services/menu/edits/unsent";
import type { Place } from "../../../services/menu/place";
import { type BackupContents, contentsOf } from "../../../services/menu/rules/backup";
import { joinMenu } from "../../../services/menu/rules/cards/join";
import { formatViewOptionLabel, readOrderViews, type View } from "../../../services/menu/views";
import { confirmPassword } from "../../../services/sign-in/confirm-password";
import { button } from "../../../ui/controls/button";
import { selectField } from "../../../ui/controls/field";
import { askConfirm } from "../../../ui/overlays/dialog";
import { showToast } from "../../../ui/overlays/toast";
import { takeMenu } from "../menu/menu";
import { getState } from "../state";
import type { OpenSection } from "./section";

/** A copy of a menu, for the evening on which somebody has ruined it: of the one on screen, or of one that New Order sells. */
export const menuBackupSection: OpenSection = ({ branch, views, redraw }) => {
  // Shared by both actions: while one is under way, neither can start, the choice of the menu is
  // disabled and the button of that action shows as busy.
  let busy: "update" | "restore" | undefined;
  let status = { text: "", look: "" };
  // Also handed to backUpMenu and restoreMenu, which can tell their progress through it while they
  // work.
  const say = (text: string, look = "") => {
    status = { text, look };
    redraw();
  };
  // Empty until the answer is there. If it fails, the section still works for the menu on screen.
  let ofCounters: readonly View[] = [];
  readOrderViews(branch).then(
    (known) => {
      ofCounters = known;
      redraw();
    },
    (error) => console.warn("[MENU] The counters' menus are not known:", error),
  );
  // The menu on screen comes first, under its id when its name is not known. It is taken out of
  // the counters' menus so that it is not offered twice: with "a" on screen and the counters
  // selling "a" and "b", the choices are "a" and "b".
  const choices = (): readonly View[] => {
    const { viewId } = getState();
    const own = views()?.find(({ id }) => id === viewId) ?? { id: viewId, name: viewId };
    return [...(viewId === "" ? [] : [own]), ...ofCounters.filter(({ id }) => id !== viewId)];
  };
  let chosen = "";
  // Looked up anew at each call, because the choices change when the counters' menus arrive. Until
  // somebody chooses, or when the chosen one is gone, the first choice holds; "main" stands in
  // when there is none.
  const menu = (): View =>
    choices().find(({ id }) => id === chosen) ?? choices()[0] ?? { id: "main", name: "main" };

  // The check and the setting of busy happen without an await between them, so a second tap cannot
  // slip in.
  const run = async (action: "update" | "restore", work: () => Promise<void>) => {
    if (busy) return;
    busy = action;
    redraw();
    try {
      await work();
    } catch (error) {
      // what may still arrive has not failed
      if (error instanceof MaybeSavedError || error instanceof UnsentWrite) {
        // Told as waiting and without the toast of a failure: whoever read "failed" might do it
        // all again although the write can still arrive.
        say(error.message, "setting-waiting");
      } else {
        say(`❌ ${messageOf(error)}`, "setting-failed");
        const what = action === "update" ? "Backup" : "Restore";
        showToast(`❌ ${what} failed: ${messageOf(error)}`, "error", { place: "top", ttlMs: 6_500 });
      }
    }
    // Reached after a failure too, since the catch above throws nothing on. The status stays as
    // the work left it.
    busy = undefined;
    redraw();
  };

  const update = async () => {
    // Taken once, before the first await: the menu on screen may change while the dialogs are
    // open, and the backup has to go to the one that was named in the question.
    const { id: viewId, name } = menu();
    const at: Place = { branch, viewId };
    const isSure = await askConfirm({
      title: "Menu Backup",
      message: `Update the backup copy for view "${name}"?\nThis will overwrite the previous backup.`,
    });
    // Nothing has been said yet at this point, so there is no status to replace.
    if (!isSure) return;
    say("Verifying password…");
    if (!(await confirmPassword())) return say("Password confirmation cancelled.");
    // The counts in the summary come from the contents that the backup returned, not from a second
    // reading of the menu.
    const { source, contents } = await backUpMenu(at, say);
    const { menu: fields, layouts, items } = contents;
    const summary = `Menu: ${countOf(fields)} fields, Layout: ${countOf(layouts)}, QuickItems: ${countOf(items)}`;
    say(`✅ Backup saved — ${summary}`, "setting-done");
    const text = `✅ Backup saved for view "${name}"\nSource: ${source}\n${summary}`;
    showToast(text, "success", { place: "top" });
  };

  // The question comes last here, unlike in update, because it compares what the backup holds with
  // what the menu has now, and both must be read for that.
  const restore = async () => {
    const { id: viewId, name } = menu();
    const at: Place = { branch, viewId };
    say("Verifying password…");
    if (!(await confirmPassword())) return say("Password confirmation cancelled.");
    say("Reading backup…");
    const [backup, now] = await Promise.all([readBackup(at), readMenu(at.branch, { id: at.viewId })]);
    // Lands in run, which shows it as a failed restore. Nothing has been written by then.
    if (!backup) throw new Error("No backup found for this view");
    const isSure = await askConfirm({
      title: "Restore menu from backup?",
      message: [
        `Backup date: ${dateText(backup.at)}`,
        `Source: ${backup.source}`,
        `View: ${name}`,
        "",
        `The backup has ${sizeText(backup.contents)}. Now there are ${sizeText(contentsOf(now))}.`,
        "This will OVERWRITE the current menu!",
      ].join("\n"),
      confirmLabel: "Restore",
      dangerous: true,
    });
    if (!isSure) return say("Nothing was restored.");
    // A restore that throws skips everything below, takeMenu included.
    const end = await restoreMenu(at, backup, say);
    // also what an earlier try has put back, whose answer got lost
    takeMenu();
    // The restore has been accepted but has yet to be sent, so neither the status nor a toast may
    // call it done.
    if (end === "later") return say(SAVED_LATER, "setting-waiting");
    say(`✅ Fully restored at ${new Date().toLocaleTimeString()}`, "setting-done");
    showToast(`✅ Menu restored from backup for view "${name}".`, "success", { place: "top" });
  };

  return {
    content: () => {
      return html`<div class="setting-body">
        <p>A copy of a menu, with its pages and layout. Both buttons ask for the password of this account.</p>
        ${selectField({
          name: "menuBackupView",
          label: "Menu",
          value: menu().id,
          options: choices().map((view) => ({ value: view.id, label: formatViewOptionLabel(view) })),
          disabled: busy !== undefined,
          onInput(viewId) {
            chosen = viewId;
            say("");
          },
        })}
        <div class="menu-backup">
          ${button({ id: "updateMenuBackupBtn", label: "Update Backup", busy: busy === "update", onTap: () => void run("update", update) })}
          ${button({ id: "restoreMenuBackupBtn", label: "Restore from Backup", busy: busy === "restore", onTap: () => void run("restore", restore) })}
          <p id="menuBackupStatus" class="setting-status ${status.look}" role="status">${status.text}</p>
        </div>
      </div>`;
    },
  };
};

const countOf = (records: object) => Object.keys(records).length;

/**
 * A date that cannot be parsed is shown as it was stored, instead of "Invalid Date".
 */
function dateText(at: string): string {
  const date = new Date(at);
  return Number.isNaN(date.getTime()) ? at : date.toLocaleString();
}

/**
 * Puts a menu's size into words for the question before a restore. With 3 categories, two pages of
 * 10 and 5 cards and 4 quick items it gives "3 categories with 15 cards and 4 quick items". A menu
 * of quick items alone leaves out the first part, and an empty one still says "0 categories with 0
 * cards", so that the sentence is never left without a size.
 */
function sizeText({ menu, submenus, items }: Omit<BackupContents, "layouts">): string {
  const { kioskMenuData, kioskSubmenus } = joinMenu({ menustate: menu, ...submenus });
  const pages = Object.values(kioskSubmenus);
  const cards = pages.reduce((sum, page) => sum + (page.cards?.length ?? 0), 0);
  const categories = kioskMenuData.categories?.length ?? 0;
  const quick = countOf(items) > 0 ? [`${countOf(items)} quick items`] : [];
  const ofCards = categories + cards > 0 || quick.length === 0;
  return [...(ofCards ? [`${categories} categories with ${cards} cards`] : []), ...quick].join(" and ");
}
