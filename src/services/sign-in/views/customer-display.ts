/*
 * Draws the form that makes a page the customer's screen of one branch. The typed branch, the busy
 * mark and the last error live in the closure, and a redraw brings them to the window. Submitting
 * starts the display first and then tells the caller through `bound`.
 */
import { html } from "lit-html";
import { messageOf } from "../../../base/text";
import { gate } from "../../../ui/content/page";
import { button } from "../../../ui/controls/button";
import { form, textField } from "../../../ui/controls/field";
import { startCustomerDisplay } from "../../devices/setup";
import { getRestaurantContext } from "../../identity/context";
import type { GateView } from "./gate";
import { type SetupActions, setupCorners } from "./setup-corners";

/** Set up from a television's remote: arrows and Enter are enough. */
export function customerDisplayView(on: SetupActions, redraw: () => void): GateView {
  let { branch } = getRestaurantContext();
  let busy = false;
  let error = "";

  const start = async () => {
    // Enter on the remote can come again while the first start still runs.
    if (busy) return;
    busy = true;
    error = "";
    redraw();
    try {
      await startCustomerDisplay(branch);
      await on.bound();
    } catch (failure) {
      error = messageOf(failure);
    }
    // Reached after a failure, too, so that the button can be used once more. If the gate has
    // moved on by then, the redraw draws nothing.
    busy = false;
    redraw();
  };
  const step = (event: KeyboardEvent) => {
    const [field, startButton] = [".ui-input input", "[type=submit]"].map((selector) =>
      (event.currentTarget as HTMLElement).querySelector<HTMLElement>(selector),
    );
    // Other keys find nothing here and keep what they do in the field.
    const next = { ArrowDown: startButton, ArrowUp: field }[event.key];
    if (!next) return;
    event.preventDefault();
    next.focus();
  };

  return {
    content: () =>
      gate({
        title: "📺 Customer Display Setup",
        subtitle: "Select branch, then start the customer screen",
        content: html`${setupCorners(on)}
          <div @keydown=${step}>
            ${form(
              start,
              html`${textField({
                label: "Branch",
                name: "setup-branch-only",
                value: branch,
                placeholder: "Branch Code (e.g., ZEL_MAIN)",
                onInput: (typed) => {
                  branch = typed;
                },
              })}
              ${button({ label: busy ? "Starting..." : "Start Customer Display", look: "main", large: true, busy })}`,
            )}
          </div>
          <p class="gate-error" role="alert">${error}</p>`,
      }),
    opened(host) {
      // A remote has no pointer, so typing and the arrows need a starting place.
      host.querySelector("input")?.focus();
      return () => {};
    },
  };
}
