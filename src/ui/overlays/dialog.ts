import { html, nothing } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { messageOf } from "../../base/text";
import { button } from "../controls/button";
import { form } from "../controls/field";
import { keypad, typeKey } from "../controls/keypad";
import { openModal } from "./modal";

/**
 * Questions to the person at the screen. They wait for each other: one is shown at a time, with its own text and
 * its own answer, however many parts of the system ask at once.
 */

interface Question {
  title: string;
  subtitle?: string;
  message?: string;
  confirmLabel?: string;
  cancelLabel?: string;
  /** Confirming takes something away. */
  dangerous?: boolean;
  /** Nobody knows whether confirming is right: the other answer is the main one. */
  doubtful?: boolean;
  /** For a prompt that a stray Escape must not end. */
  ignoreEscape?: boolean;
  /** Either answer takes something away: a stray tap or key gives none. */
  mustChoose?: boolean;
  /**
   * What confirming starts. The dialog stays, busy and deaf, until it has ended; a sentence that it answers is
   * shown as the reason why nothing was done, and the person can try again.
   */
  // biome-ignore lint/suspicious/noConfusingVoidType: work that cannot fail answers nothing at all
  work?: (entry: string) => Promise<string | undefined | void>;
}

interface Entry {
  placeholder?: string;
  value?: string;
  /** Said when nothing was entered. Without it an empty entry is an answer too. */
  emptyText?: string;
  /** Help that may come late. It stands where an error would, as long as there is none. */
  help?: Promise<string | undefined>;
}

/** Tells something that must be read before work goes on; everything else is a toast. */
export async function showMessage(message: string, title = "Please note"): Promise<void> {
  await ask({ title, message, confirmLabel: "OK" }, { cancel: false });
}

export async function askConfirm(question: Question): Promise<boolean> {
  return (await ask(question, {})) !== undefined;
}

/** The trimmed text, or nothing when the person cancelled. */
export function askText(question: Question & Entry): Promise<string | undefined> {
  return ask(question, { entry: "text" });
}

/**
 * A PIN or the like, masked and never offered for keeping. With `keypad`, digits can be tapped, and the device's own
 * keyboard comes for letters.
 */
export function askSecret(question: Question & Entry & { keypad?: boolean }): Promise<string | undefined> {
  return ask(question, { entry: "password", keypad: question.keypad });
}

interface Shape {
  entry?: "text" | "password";
  keypad?: boolean | undefined;
  cancel?: boolean;
}

let lastAnswer: Promise<unknown> = Promise.resolve();

function ask(question: Question & Entry, shape: Shape): Promise<string | undefined> {
  const answer = lastAnswer.then(() => show(question, shape));
  lastAnswer = answer.catch(() => undefined);
  return answer;
}

function show(question: Question & Entry, shape: Shape): Promise<string | undefined> {
  return new Promise((resolve) => {
    let entry = question.value ?? "";
    let error = "";
    let help = "";
    let busy = false;
    let letters = false;

    const answer = (value: string | undefined) => {
      modal.close();
      resolve(value);
    };
    const cancel = () => {
      if (!busy) answer(undefined);
    };
    /** By a stray Escape or a tap beside the card, too. */
    const dismiss = async () => {
      if (busy) return;
      if (question.mustChoose) {
        error = "Tap one of the two answers.";
        modal.redraw();
        return;
      }
      const isTyped = shape.entry === "text" && entry.trim() !== (question.value ?? "").trim();
      if (!isTyped || (await show(DISCARD, {})) !== undefined) cancel();
    };
    const set = (value: string) => {
      entry = value;
      error = "";
      modal.redraw();
    };
    const confirm = async () => {
      const value = entry.trim();
      if (busy) return;
      // a hurried second tap must not take away why the first was refused
      if (error && shape.entry === "password" && value === "") {
        modal.focus();
        return;
      }
      error = shape.entry && value === "" ? (question.emptyText ?? "") : "";
      if (!error && question.work) {
        busy = true;
        modal.redraw();
        error = await finish(question.work, value);
        busy = false;
        // nobody can mend what he cannot see
        if (error && shape.entry === "password") entry = "";
      }
      if (error) {
        modal.redraw();
        // the button that was tapped has lost it while it was busy
        modal.focus();
      } else answer(value);
    };

    /** Enter gives the harmless answer then. */
    const isRisky = !shape.entry && Boolean(question.dangerous || question.doubtful);

    const field = () => html`<input
      class="ui-entry"
      type=${shape.entry ?? nothing}
      name="entry-no-autofill"
      autocomplete=${shape.entry === "password" ? "one-time-code" : "off"}
      inputmode=${letters ? "text" : shape.keypad ? "none" : shape.entry === "password" ? "numeric" : nothing}
      aria-label=${question.message ?? question.title}
      placeholder=${question.placeholder ?? ""}
      ?readonly=${busy}
      autofocus
      .value=${live(entry)}
      @input=${(event: Event) => set((event.target as HTMLInputElement).value)}
    />`;

    const switchKeys = ({ currentTarget }: Event) => {
      letters = !letters;
      modal.redraw();
      const input = (currentTarget as HTMLElement).parentElement!.querySelector("input")!;
      // the keyboard comes and goes with the focus only
      input.blur();
      input.focus();
    };
    const keySwitch = () => html`<button type="button" class="ui-entry-keys" @click=${switchKeys}>
      ${letters ? "123" : "ABC"}
    </button>`;

    const modal = openModal({
      ...question,
      onDismiss: dismiss,
      // nobody is there to say whether he wants what was typed
      ...(!question.mustChoose && { onLocked: cancel }),
      content: () =>
        form(
          confirm,
          html`${shape.entry ? html`<div class="ui-entry-row">${field()}${shape.keypad ? keySwitch() : nothing}</div>` : nothing}
        ${shape.entry || question.work || question.mustChoose ? html`<p class="ui-entry-error" role="alert">${error || html`<span class="ui-entry-help">${help}</span>`}</p>` : nothing}
        ${shape.keypad && !letters ? keypad("pin", (key) => !busy && set(typeKey(entry, key, 32))) : nothing}
        <div class="ui-modal-actions">
          ${
            shape.cancel === false
              ? nothing
              : button({
                  label: question.cancelLabel || "Cancel",
                  look: question.doubtful ? "main" : "plain",
                  autofocus: isRisky && !question.mustChoose,
                  onTap: cancel,
                })
          }
          ${button({
            label: question.confirmLabel || (shape.entry ? "Confirm" : "OK"),
            look: question.dangerous ? "dangerous" : question.doubtful ? "plain" : "main",
            autofocus: !shape.entry && !isRisky,
            busy,
          })}
        </div>`,
        ),
    });
    question.help?.then((text = "") => {
      help = text;
      modal.redraw();
    });
  });
}

/** Before typed text is thrown away. */
export const DISCARD = { title: "Confirm", message: "You have unsaved changes. Discard them?" };

/** Work that itself asks something must not wait for the dialog that waits for the work. */
async function finish(work: NonNullable<Question["work"]>, entry: string): Promise<string> {
  const waiting = lastAnswer;
  lastAnswer = Promise.resolve();
  try {
    return (await work(entry)) ?? "";
  } catch (error) {
    return `That did not work: ${messageOf(error)}`;
  } finally {
    lastAnswer = waiting;
  }
}
