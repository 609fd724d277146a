/*
 * Holds the form of the kitchen printers between drawings and feeds it with events. Once opened,
 * the form changes only through `happens()`, which replaces it by the result of `afterEvent()` and
 * redraws. Typing, adding, deleting, saving and news from the store all take this way. Cards are
 * keyed by printer id, so each keeps its own DOM nodes when others come or go.
 */
import { html, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { currentTime } from "../../../../base/clock";
import { failureText } from "../../../../services/cloud/branch";
import { printTestTicket } from "../../../../services/kitchen-print/print";
import { getKitchenPrinters, saveKitchenPrinters } from "../../../../services/kitchen-print/printers";
import type { ExtraPrintGroup } from "../../../../services/kitchen-print/rules/print-groups";
import { GROUP_ALL_ID, newPrinterId } from "../../../../services/kitchen-print/rules/printers";
import type { Status } from "../../../../services/printing/views/status";
import { button } from "../../../../ui/controls/button";
import { printerCard } from "./card";
import { afterEvent, type FormEvent, isChanged, openForm, printersOf } from "./form";
import { createConnectionFields } from "./installed";

/** The branch's kitchen printers on the page. What becomes of the form, `afterEvent()` says. */
export function createRoutes({ say }: Status, redraw: () => void) {
  let form = openForm(getKitchenPrinters());
  // Set by the first saving that succeeds and not taken back afterwards, even if a later one
  // fails.
  let isSaved = false;
  const happens = (event: FormEvent) => {
    form = afterEvent(form, event);
    redraw();
  };
  // News is one more event and not a new form, so `afterEvent()` can weigh it against what is
  // being typed.
  const takeNews = () => happens({ kind: "stored", printers: getKitchenPrinters() });
  // The id is made here because it is needed twice: for the new draft, and to find its card once
  // the page has been drawn.
  const add = () => {
    const id = newPrinterId(currentTime());
    happens({ kind: "added", id });
    // it stands below the others, out of sight
    requestAnimationFrame(() => document.querySelector(`[data-printer="${id}"]`)?.scrollIntoView());
  };
  const test = async (id: string) => {
    // Taken from the form and not from the store, so the test does not depend on a saving. An id
    // that the form no longer has ends the test silently.
    const printer = printersOf(form).find((one) => one.id === id);
    if (!printer) return;
    say(`Sending test to "${printer.name}" only…`);
    const { success, error = "" } = await printTestTicket(printer);
    if (success) say(`Test print sent to "${printer.name}". Check the printer.`, "ok");
    else say(`Test failed: ${error}`, "error");
  };
  const connection = createConnectionFields({
    name: "kv2",
    redraw,
    test: (id) => void test(id),
    texts: {
      loading: "Loading printers…",
      unreachable: "Unable to reach ZelPrinterService",
      found: (count) =>
        count > 0
          ? `Loaded ${count} printer(s). Type or pick a name.`
          : "No USB printers found — you can still type the name manually.",
    },
  });
  // Judged by what is stored: a draft that has just been given `GROUP_ALL_ID` is not whole until
  // the stored printers say so.
  const isWhole = (id: string) =>
    form.stored.some((printer) => printer.id === id && printer.groupIds.includes(GROUP_ALL_ID));

  return {
    isChanged: () => isChanged(form),
    /** From then on the page says what the kitchen lacks. */
    isSaved: () => isSaved,
    takeNews,
    async save() {
      say("Saving…");
      // The form must hear of the saving before its printers are sent, so that it can tell text
      // typed during the wait from text that went out.
      happens({ kind: "saving" });
      try {
        // The stored printers go along with the new ones, as the state that this form started
        // from.
        await saveKitchenPrinters(printersOf(form), form.stored);
        // with a slow cloud somebody goes on typing
        takeNews();
        isSaved = true;
        say("Saved to cloud. All kitchen devices will sync.", "ok");
      } catch (error) {
        // The error ends here as a message. The news is not taken, so the form is not measured
        // against a saving that did not happen.
        say(failureText(error, "Save failed: "), "error");
      }
    },
    /** Without groups the menu is still being read. */
    view: (groups: readonly ExtraPrintGroup[] | undefined, refresh: () => void): TemplateResult => html`
      <div class="printers-bar">
        ${button({ label: "+ Add Printer", onTap: add })}
        ${button({ label: "Refresh groups from menu", sign: "refresh", onTap: refresh })}
        <span>${groups ? `Found ${groups.length} extra print group${groups.length === 1 ? "" : "s"} in menu` : "Reading the menu…"}</span>
      </div>
      ${repeat(
        form.drafts,
        ({ id }) => id,
        (printer, at) => {
          const { id } = printer;
          return printerCard({
            printer,
            at,
            groups: groups ?? [],
            isWhole: isWhole(id),
            connection,
            set: (fields) => happens({ kind: "typed", id, fields }),
            remove: () => happens({ kind: "deleted", id }),
          });
        },
      )}
    `,
  };
}
