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
import { confirmPassword } from "../../../services/sign-in/confirm-password";
import { button } from "../../../ui/controls/button";
import { askConfirm } from "../../../ui/overlays/dialog";
import { showToast } from "../../../ui/overlays/toast";
import { takeMenu } from "../menu/menu";
import { getState } from "../state";
import type { OpenSection } from "./section";

/** A copy of the menu on screen, for the evening on which somebody has ruined it. */
export const menuBackupSection: OpenSection = ({ branch, redraw }) => {
  let busy: "update" | "restore" | undefined;
  let status = { text: "", look: "" };
  const say = (text: string, look = "") => {
    status = { text, look };
    redraw();
  };
  const place = (): Place => ({ branch, viewId: getState().viewId || "main" });

  const run = async (action: "update" | "restore", work: () => Promise<void>) => {
    if (busy) return;
    busy = action;
    redraw();
    try {
      await work();
    } catch (error) {
      // what may still arrive has not failed
      if (error instanceof MaybeSavedError || error instanceof UnsentWrite) {
        say(error.message, "setting-waiting");
      } else {
        say(`❌ ${messageOf(error)}`, "setting-failed");
        const what = action === "update" ? "Backup" : "Restore";
        showToast(`❌ ${what} failed: ${messageOf(error)}`, "error", { place: "top", ttlMs: 6_500 });
      }
    }
    busy = undefined;
    redraw();
  };

  const update = async () => {
    const at = place();
    const isSure = await askConfirm({
      title: "Menu Backup",
      message: `Update the backup copy for view "${at.viewId}"?\nThis will overwrite the previous backup.`,
    });
    if (!isSure) return;
    say("Verifying password…");
    if (!(await confirmPassword())) return say("Password confirmation cancelled.");
    const { source, contents } = await backUpMenu(at, say);
    const { menu, layouts, items } = contents;
    const summary = `Menu: ${countOf(menu)} fields, Layout: ${countOf(layouts)}, QuickItems: ${countOf(items)}`;
    say(`✅ Backup saved — ${summary}`, "setting-done");
    const text = `✅ Backup saved for view "${at.viewId}"\nSource: ${source}\n${summary}`;
    showToast(text, "success", { place: "top" });
  };

  const restore = async () => {
    const at = place();
    say("Verifying password…");
    if (!(await confirmPassword())) return say("Password confirmation cancelled.");
    say("Reading backup…");
    const [backup, now] = await Promise.all([readBackup(at), readMenu(at.branch, { id: at.viewId })]);
    if (!backup) throw new Error("No backup found for this view");
    const isSure = await askConfirm({
      title: "Restore menu from backup?",
      message: [
        `Backup date: ${dateText(backup.at)}`,
        `Source: ${backup.source}`,
        `View: ${at.viewId}`,
        "",
        `The backup has ${sizeText(backup.contents)}. Now there are ${sizeText(contentsOf(now))}.`,
        "This will OVERWRITE the current menu!",
      ].join("\n"),
      confirmLabel: "Restore",
      dangerous: true,
    });
    if (!isSure) return say("Nothing was restored.");
    const end = await restoreMenu(at, backup, say);
    // also what an earlier try has put back, whose answer got lost
    takeMenu();
    if (end === "later") return say(SAVED_LATER, "setting-waiting");
    say(`✅ Fully restored at ${new Date().toLocaleTimeString()}`, "setting-done");
    showToast(`✅ Menu restored from backup for view "${at.viewId}".`, "success", { place: "top" });
  };

  return {
    content: () => {
      const { views, viewId } = getState();
      const name = views?.find(({ id }) => id === viewId)?.name ?? (viewId || "main");
      return html`<div class="setting-body">
        <p>A copy of the menu "${name}", with its pages and layout. Both buttons ask for the password of this account.</p>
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

function dateText(at: string): string {
  const date = new Date(at);
  return Number.isNaN(date.getTime()) ? at : date.toLocaleString();
}

function sizeText({ menu, submenus, items }: Omit<BackupContents, "layouts">): string {
  const { kioskMenuData, kioskSubmenus } = joinMenu({ menustate: menu, ...submenus });
  const pages = Object.values(kioskSubmenus);
  const cards = pages.reduce((sum, page) => sum + (page.cards?.length ?? 0), 0);
  const quick = countOf(items) > 0 ? ` and ${countOf(items)} quick items` : "";
  return `${kioskMenuData.categories?.length ?? 0} categories with ${cards} cards${quick}`;
}
