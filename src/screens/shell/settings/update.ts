/*
 * Follows the desktop host's updates and offers them twice, on the Settings tile and on the page
 * behind it. Both read one module-level status; what the host reports and what a check finds go
 * through take, which stores it and has the tiles drawn again. Following begins with the first
 * drawing of the tile, not with the import. An install starts from the tile after a question, or
 * from the page's button without one.
 */
import { html, nothing } from "lit-html";
import { currentTime } from "../../../base/clock";
import { messageOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { isInDesktopHost } from "../../../services/platform/host";
import {
  type UpdateStatus,
  updateFailure,
  updateNews,
  updateTile,
} from "../../../services/platform/rules/update-news";
import { createUpdates, NO_RESET } from "../../../services/platform/updates";
import { button } from "../../../ui/controls/button";
import { askConfirm } from "../../../ui/overlays/dialog";
import { showToast } from "../../../ui/overlays/toast";
import { clearMenuCacheAndReload } from "../header/refresh";
import type { OpenSettingsPage, Settings } from "./page";
import { tileNewsChanged } from "./tile-news";
import "./update.css";

/** The desktop host brings its own new versions. Elsewhere there is only the menu to load anew. */
const updates = createUpdates(true);
/**
 * Kept outside the page, so it outlives a closed one. It starts empty: until the host has
 * answered, no state matches and a tap on the tile leads to the page.
 */
let status: UpdateStatus = {};
/**
 * Set once and never cleared. updateTileNews runs at each drawing, and without this flag each one
 * would add another listener.
 */
let isFollowing = false;
let isInstalling = false;

/** What the host says, from the first drawing of Settings on. */
export function updateTileNews(): ReturnType<typeof updateTile> {
  if (!isFollowing && isInDesktopHost()) {
    isFollowing = true;
    // Listening starts before the question, so a change reported while the answer is under way is
    // heard too. If the question fails, the status stays as it is.
    updates.onStatus(take);
    updates.getStatus().then(take, () => undefined);
  }
  return updateTile(status);
}

/**
 * Stores first and emits second: the drawing that follows reads status through updateTileNews and
 * would otherwise show the old one.
 */
function take(next: UpdateStatus): void {
  status = next;
  tileNewsChanged.emit();
}

/** A tap installs what has been downloaded. Otherwise it leads to the page. */
export async function installDownloaded(settings: Settings): Promise<boolean> {
  if (status.state !== "downloaded") return false;
  // A tap during a running install counts as dealt with, so there is no second question and no
  // page.
  if (isInstalling) return true;
  const what = status.version ? `v${status.version}` : "the update";
  // A refusal answers true as well: the tap has been dealt with, and false would open the page.
  if (
    !(await askConfirm({ title: "App Update", message: `Restart Corvanta Desktop now to install ${what}?` }))
  )
    return true;
  showToast("Installing update… app will restart.", "info", { ttlMs: 4_000 });
  settings.close();
  await install();
  return true;
}

/**
 * Turns each failure into a toast instead of rejecting, so both callers can await it without a
 * catch of their own.
 */
async function install(): Promise<void> {
  isInstalling = true;
  try {
    // the host ends the program when it works
    const answer = await updates.installNow();
    // Only an explicit false is a failure; a missing answer passes. Throwing here sends a refusal
    // down the same path as a rejected call.
    if (answer?.ok === false) throw new Error(answer.error ?? "Update installer not available.");
  } catch (error) {
    showToast(`Could not start installer: ${messageOf(error)}`, "error", { ttlMs: 6_000 });
  } finally {
    // Cleared after a failure too, or the tile would swallow each later tap.
    isInstalling = false;
  }
}

export const updatePage: OpenSettingsPage = ({ redraw }) => {
  let busy: "check" | "reset" | "cache" | undefined;
  // Lets one job run at a time for all three buttons. The first redraw shows the busy label, the
  // second takes it away. The work must not reject, as busy would then stay set and block the next
  // job; check and reset therefore catch their own errors.
  const run = async (what: typeof busy, work: () => Promise<unknown>) => {
    if (busy) return;
    busy = what;
    redraw();
    await work();
    busy = undefined;
    redraw();
  };

  const check = async () => {
    try {
      // With a finished download the same button installs, and the host is not asked again.
      if (status.state === "downloaded") return await install();
      const found = await updates.checkNow();
      if (found.state === "error") throw new Error(found.error);
      if (found.state === "available") {
        // from here on the host tells of the download by itself
        showToast(`Downloading update v${found.version ?? ""}…`, "info", { ttlMs: 3_000 });
      } else take(found);
      // The timer compares the object, not its state. If the host or another check has replaced
      // the status within the four seconds, the newer one stays.
      if (found.state === "up-to-date") {
        showToast(`You're on the latest version (v${found.currentVersion ?? ""})`, "info", { ttlMs: 3_000 });
        // somebody may want to look again
        setTimeout(() => status === found && take({ state: "idle" }), 4 * SECOND);
      }
    } catch (error) {
      // The status keeps the plain message, while the toast words it through updateFailure.
      take({ state: "error", error: messageOf(error) });
      showToast(`Update check failed: ${updateFailure(messageOf(error))}`, "error", { ttlMs: 4_000 });
    }
  };
  const reset = async () => {
    try {
      const { ok, removed = [], error } = await updates.reset();
      // Tested before ok, so that a host without a reset gives a piece of information and not a
      // failure.
      if (error === NO_RESET) return showToast(NO_RESET, "info", { ttlMs: 4_000 });
      if (!ok) throw new Error(error ?? "Unknown error");
      const what =
        removed.length > 0 ? `Cleared ${removed.length} pending update file(s).` : "Update state reset.";
      showToast(what, "info", { ttlMs: 3_000 });
    } catch (error) {
      showToast(`Reset failed: ${messageOf(error)}`, "error", { ttlMs: 4_000 });
    }
  };

  return {
    content() {
      // While a check runs, "checking" is made up for this drawing alone. It is not stored, so the
      // tile keeps its last news.
      const news = updateNews(busy === "check" ? { state: "checking" } : status, currentTime());
      const isHost = isInDesktopHost();
      return html`<section class="settings-card app-update">
        ${
          isHost
            ? html`<div class="settings-actions">
                <button
                  type="button"
                  id="settingsUpdateNowBtn"
                  class="ui-button ui-button-large update-${news.look}"
                  aria-disabled=${news.isIdle ? "true" : nothing}
                  @click=${() => !news.isIdle && void run("check", check)}
                >${news.label}</button>
                ${
                  news.mayReset
                    ? button({
                        id: "settingsUpdateResetBtn",
                        label: busy === "reset" ? "Resetting…" : "Reset Update",
                        title: "Cancel a stuck download and clear any partial update file from disk.",
                        large: true,
                        busy: busy === "reset",
                        onTap: () => void run("reset", reset),
                      })
                    : nothing
                }
              </div>
              <p id="settingsUpdateHint" class="update-hint ${news.tone ?? ""}" role="status">${news.hint}</p>`
            : nothing
        }
        <p>Clear Cache loads the menu anew, then starts the board again. It takes a few seconds.</p>
        <div class="settings-actions">
          ${button({
            id: "settingsClearCacheBtn",
            label: "Clear Cache",
            sign: "refresh",
            large: true,
            busy: busy === "cache",
            onTap: () => void run("cache", clearMenuCacheAndReload),
          })}
        </div>
      </section>`;
    },
  };
};
