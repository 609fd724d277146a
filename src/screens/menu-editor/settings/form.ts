import { html, nothing, type TemplateResult } from "lit-html";
import { messageOf } from "../../../base/text";
import { MAY_NOT_SAVE, UnsentWrite } from "../../../services/cloud/branch";
import { isFirestorePermissionDeniedError } from "../../../services/menu/edit-menu";
import { isSame } from "../../../services/menu/rules/same";
import { type Button, button } from "../../../ui/controls/button";
import { showToast } from "../../../ui/overlays/toast";

/**
 * What somebody has typed lies over what is stored until it is saved, so that a change from elsewhere shows in all other
 * fields. How a save ended stands beside its button: taken, refused, or waiting for a cloud that does not answer.
 */
export interface Form<Values extends object> {
  values(stored: Values): Values;
  type(patch: Partial<Values>): void;
  /** Drops what was typed. */
  forget(): void;
  save(save: Save): Promise<void>;
  /** Below the fields: the button, and how the last save ended. */
  actions(props: Omit<Button, "busy"> & { statusId?: string }): TemplateResult;
  /** For what is wrong with an entry, or what is under way. */
  say(text: string, kind?: Kind): void;
}

interface Save {
  /** What it is, for a sentence that comes late: "The kiosk settings". */
  name: string;
  /** Starts all its writes before it waits for one of them. */
  write: () => Promise<unknown>;
  /** "✅ Kiosk settings saved." A function is asked once it is. */
  done: string | (() => string);
  /** Stands beside the button then. */
  saved?: string | (() => string);
}

type Kind = "info" | "done" | "waiting" | "failed";

export function createForm<Values extends object>(redraw: () => void): Form<Values> {
  let typed: Partial<Values> = {};
  let status: { text: string; kind: Kind } = { text: "", kind: "info" };
  let isSaving = false;
  const say = (text: string, kind: Kind = "info") => {
    status = { text, kind };
    redraw();
  };
  return {
    values: (stored) => ({ ...stored, ...typed }),
    type(patch) {
      typed = { ...typed, ...patch };
      say("");
    },
    forget() {
      typed = {};
    },
    async save({ name, write, done, saved }) {
      // what was chosen meanwhile goes back on screen, too
      if (isSaving) return redraw();
      isSaving = true;
      const sent = typed;
      say("Saving…");
      const savedAt = () => say(saidOf(saved) || `Saved at ${new Date().toLocaleTimeString()}.`, "done");
      /** What was typed in the meantime stays. */
      const taken = () => {
        const newer = Object.entries(typed).filter(([field, value]) => sent[field as keyof Values] !== value);
        typed = Object.fromEntries(newer) as Partial<Values>;
      };
      try {
        await write();
        taken();
        savedAt();
        showToast(saidOf(done), "success", { place: "top" });
      } catch (error) {
        if (error instanceof UnsentWrite) {
          taken();
          say(error.message, "waiting");
          error.end.then(savedAt, (reason) => {
            const text = `${name} were not saved after all: ${reasonOf(reason)}`;
            say(text, "failed");
            showToast(`❌ ${text}`, "error", { ttlMs: -1 });
          });
        } else {
          say(reasonOf(error), "failed");
          showToast(`❌ Failed to save: ${reasonOf(error)}`, "error", { place: "top", ttlMs: 6_500 });
        }
      }
      isSaving = false;
      redraw();
    },
    actions: ({ statusId, ...props }) => html`<div class="setting-actions">
      ${button({ ...props, busy: isSaving })}
      <p id=${statusId ?? nothing} class="setting-status setting-${status.kind}" role="status">${status.text}</p>
    </div>`,
    say,
  };
}

/**
 * Beside a choice that is saved at once: nothing when it is taken, else that it waits, and how that ended. `said` is what
 * stands there by then: other news stays.
 */
export async function tellEnd(
  saving: Promise<unknown>,
  say: (text: string, look?: string) => void,
  said: () => string,
): Promise<void> {
  const tellFailure = (error: unknown) => say(reasonOf(error), "setting-failed");
  try {
    await saving;
  } catch (error) {
    if (!(error instanceof UnsentWrite)) return tellFailure(error);
    say(error.message, "setting-waiting");
    error.end.then(() => said() === error.message && say(""), tellFailure);
  }
}

export function reasonOf(error: unknown): string {
  return isFirestorePermissionDeniedError(error) ? MAY_NOT_SAVE : messageOf(error);
}

const saidOf = (text: string | (() => string) | undefined) => (typeof text === "function" ? text() : text);

/** Only what differs from what is stored: all else may have been changed by somebody else. */
export function changedFields(
  stored: Record<string, unknown>,
  wanted: Record<string, unknown>,
): Record<string, unknown> {
  return Object.fromEntries(Object.entries(wanted).filter(([field, value]) => !isSame(stored[field], value)));
}
