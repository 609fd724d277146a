import { html, nothing, type TemplateResult } from "lit-html";
import { messageOf } from "../../../base/text";
import { failureText, MAY_NOT_SAVE, UnsentWrite } from "../../../services/cloud/branch";
import { isRefused } from "../../../services/cloud/rules/refused";
import { isSame } from "../../../services/menu/rules/same";
import { type Button, button } from "../../../ui/controls/button";
import { showToast } from "../../../ui/overlays/toast";

/**
 * What somebody has typed lies over what is stored until it is saved, so that a change from elsewhere shows in all other
 * fields. How a save ended stands beside its button: taken, refused, or waiting for a cloud that does not answer.
 */
export interface Form<Values extends object> {
  values(stored: Values): Values;
  /** Whether there is something that no save has taken yet. */
  isTyped(): boolean;
  type(patch: Partial<Values>): void;
  /** Drops what was typed. */
  forget(): void;
  /** One after the other: what was typed while one ran is saved after it, if somebody has asked for that meanwhile. */
  save(save: Save): Promise<void>;
  /** All that was typed is on its way. */
  isSaving(): boolean;
  /** Saves a choice at once, whatever else is on its way. */
  choose(save: Save): Promise<void>;
  /** Below the fields: the button, and how the last save ended. */
  actions(
    props: Omit<Button, "busy"> & {
      statusId?: string;
      /** While there is nothing else to say. */
      idle?: string | TemplateResult;
    },
  ): TemplateResult;
  /** For what is under way. What was typed since is not in it, and its own words stay. */
  say(text: string, kind?: Kind): void;
}

interface Save {
  /** What it is, for a sentence that comes late: "The kiosk settings". */
  name: string;
  /**
   * Takes the values itself, since they may be others by the time that it begins; fails with what is wrong with them.
   * Writes first what cannot wait for the connection: where that fails, nothing else is saved either. `another` ends when
   * somebody asks for the next save: that one need not wait for what a platform says.
   */
  write: (another: Promise<void>) => Promise<unknown>;
  /** "✅ Kiosk settings saved." A function is asked once it is. */
  done: string | (() => string);
  /** Stands beside the button then. */
  saved?: string | (() => string);
  /** Before the reason: "❌ Failed to save: ". */
  failed?: string;
}

type Kind = "info" | "done" | "waiting" | "failed";

const NOT_YET = "Not saved yet.";

export function createForm<Values extends object>(redraw: () => void): Form<Values> {
  let typed: Partial<Values> = {};
  let status: { text: string; kind: Kind } = { text: "", kind: "info" };
  /** What was typed when the save that is under way began. */
  let sent: Partial<Values> | undefined;
  let next: Save | undefined;
  let hasNext = () => {};
  let takeToastAway = () => {};
  const say = (text: string, kind: Kind = "info") => {
    status = { text, kind };
    redraw();
  };
  const tell = (text: string, kind: "success" | "error") => {
    takeToastAway();
    takeToastAway = showToast(text, kind, { place: "top", ttlMs: kind === "error" ? 6_500 : 0 });
  };
  const isTyped = () => Object.keys(typed).length > 0;

  const carryOut = async (
    save: Save,
    taking: Partial<Values> = {},
    another = new Promise<void>(() => {}),
  ) => {
    const { name, write, done, saved, failed = "❌ Failed to save: " } = save;
    say("Saving…");
    /** What was typed in the meantime stays. */
    const taken = () => {
      const newer = Object.entries(typed).filter(([field, value]) => taking[field as keyof Values] !== value);
      typed = Object.fromEntries(newer) as Partial<Values>;
    };
    const savedAt = () => {
      if (isTyped()) say(NOT_YET, "waiting");
      else say(saidOf(saved) || `Saved at ${new Date().toLocaleTimeString()}.`, "done");
    };
    try {
      await write(another);
      taken();
      savedAt();
      // whoever has asked for another save hears of that one
      if (!next) tell(saidOf(done)!, "success");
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
        tell(failureOf(error, failed), "error");
      }
    }
  };

  return {
    values: (stored) => ({ ...stored, ...typed }),
    isTyped,
    type(patch) {
      typed = { ...typed, ...patch };
      if (sent) say(NOT_YET, "waiting");
      else say("");
    },
    forget() {
      typed = {};
      next = undefined;
    },
    async save(save) {
      if (sent === typed) return;
      next = save;
      if (sent) return hasNext();
      while (next) {
        const now: Save = next;
        next = undefined;
        sent = typed;
        const another = new Promise<void>((resolve) => {
          hasNext = resolve;
        });
        await carryOut(now, sent, another);
      }
      sent = undefined;
      redraw();
    },
    isSaving: () => sent === typed,
    choose: (save) => carryOut(save),
    actions: ({ statusId, idle = "", ...props }) => html`<div class="setting-actions">
      ${button({ ...props, busy: sent === typed })}
      <p id=${statusId ?? nothing} class="setting-status setting-${status.kind}" role="status">${status.text || idle}</p>
    </div>`,
    say(text, kind) {
      if (!sent || sent === typed) say(text, kind);
    },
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
  return isRefused(error) ? MAY_NOT_SAVE : messageOf(error);
}

export const failureOf = (error: unknown, failed: string) => failureText(error, failed, reasonOf(error));

const saidOf = (text: string | (() => string) | undefined) => (typeof text === "function" ? text() : text);

/** Only what differs from what is stored: all else may have been changed by somebody else. */
export function changedFields(
  stored: Record<string, unknown>,
  wanted: Record<string, unknown>,
): Record<string, unknown> {
  return Object.fromEntries(Object.entries(wanted).filter(([field, value]) => !isSame(stored[field], value)));
}
