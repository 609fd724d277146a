import { html, nothing, type TemplateResult } from "lit-html";
import { messageOf } from "../../../../base/text";
import { SECOND } from "../../../../base/time";
import { tellIfSlow } from "../../../../base/wait";
import { isRefused } from "../../../../services/cloud/rules/refused";
import { kitchenPrintersChanged } from "../../../../services/kitchen-print/printers";
import { changeOnlyHere } from "../../../../services/menu/edits/quick-records";
import { SAVED_LATER, type Saving } from "../../../../services/menu/edits/unsent";
import { placeOf } from "../../../../services/menu/place";
import type { QuickRecords } from "../../../../services/menu/rules/quick/quick-changes";
import { onPrinterSettings } from "../../../../services/printing/settings-store";
import { button } from "../../../../ui/controls/button";
import { form } from "../../../../ui/controls/field";
import { openModal } from "../../../../ui/overlays/modal";
import { showToast } from "../../../../ui/overlays/toast";
import { guardEntry } from "../../../../ui/overlays/unsaved";
import { editInPlace } from "../../layout/kept-cells";
import { getState } from "../../state";
import { adminModeEnded, mayStayHere } from "../state";
import { explainRefusal } from "./refusal";

/**
 * What the forms of Admin Mode share: one save at a time, with three ends that a person can tell apart. Saved, or kept until
 * the connection is back: the form closes and says which. Not saved: it stays, with all that was typed and the reason.
 */
interface EditorSetup {
  name: string;
  /** With which the names of its buttons begin. */
  prefix: string;
  title: () => string;
  size: "large" | "wide";
  isChanged: () => boolean;
  /** In place of the usual question before what was typed is thrown away; nothing where that one fits. */
  askToLeave?: () => Promise<boolean> | undefined;
  content: () => TemplateResult;
  /** Between Cancel and Save. */
  tools?: () => TemplateResult;
  saveLabel: () => string;
  /** Answers whether it can be saved as it is. */
  check: () => boolean;
  done: () => string;
  failed: string;
  /** For diagnostics, when the account may not do it. */
  refused: { action: string; where: string };
}

interface QuickChange {
  /** What else has to be there first. */
  prepare: () => Promise<unknown>;
  change: (menu: QuickRecords) => QuickRecords;
  /** Asks before a change that takes more away than somebody may know. */
  isMeant?: () => Promise<boolean>;
  /** Once it is kept, unless an order has begun meanwhile: nothing may move under a guest's dishes. */
  finish: () => void;
}

/** For menus of cards, which cannot wait for the connection. What was not saved fails with its sentence. */
interface OwnSave {
  save: () => Promise<unknown>;
}

export interface Editor {
  redraw(): void;
}

const SLOW_AFTER = 2 * SECOND;

export function openEditor(setup: EditorSetup & (QuickChange | OwnSave)): Editor {
  const { viewId } = getState();
  let busy = false;
  let isOpen = true;
  let status = "";
  let error = "";

  const close = () => {
    isOpen = false;
    for (const unlisten of listeners) unlisten();
    guard.end();
    modal.close();
  };
  const dismiss = async () => {
    if (!busy && (await (setup.askToLeave?.() ?? guard.mayDiscard()))) close();
  };
  const saveQuick = async ({ prepare, change }: QuickChange): Promise<Saving> => {
    await prepare();
    try {
      return await editInPlace(placeOf({ viewId }), change);
    } catch (failure) {
      if (!isRefused(failure) || !mayStayHere()) throw failure;
      changeOnlyHere({ viewId }, change);
      return "saved";
    }
  };
  const save = async (): Promise<Saving> => {
    if ("change" in setup) return saveQuick(setup);
    await setup.save();
    return "saved";
  };
  const submit = async () => {
    if (busy) return;
    error = "";
    const focused = document.activeElement;
    busy = setup.check();
    modal.redraw();
    if (!busy) {
      document.querySelector<HTMLElement>(".menu-form [aria-invalid]")?.focus();
      return;
    }
    try {
      if ("change" in setup && setup.isMeant && !(await setup.isMeant())) {
        busy = false;
        if (isOpen) modal.redraw();
        return;
      }
      const end = await tellIfSlow(save(), SLOW_AFTER, () => {
        status = `The cloud has not answered yet.${"change" in setup ? " The change is kept on this device." : ""}`;
        modal.redraw();
      });
      if (isOpen && "change" in setup) {
        close();
        setup.finish();
      } else close();
      if (end === "saved") showToast(setup.done(), "success", { ttlMs: 2_600 });
      else showToast(SAVED_LATER, "warning", { ttlMs: 6_500 });
    } catch (failure) {
      console.warn("[ADMIN] Not saved:", failure);
      error = explainRefusal(failure, setup.refused) ?? `${setup.failed}${messageOf(failure)}`;
      if (!isOpen) showToast(error, "error", { ttlMs: -1 });
    }
    status = "";
    busy = false;
    if (!isOpen) return;
    modal.redraw();
    if (focused instanceof HTMLElement) focused.focus();
  };

  const guard = guardEntry(() => isOpen && setup.isChanged());
  const redraw = () => isOpen && modal.redraw();
  // the first form of a page opens before the printers are known, and another window may add one
  const listeners = [
    adminModeEnded.listen(close),
    onPrinterSettings(redraw),
    kitchenPrintersChanged.listen(redraw),
  ];
  const modal = openModal({
    name: setup.name,
    get title() {
      return setup.title();
    },
    size: setup.size,
    onDismiss: dismiss,
    ignoreTapBeside: true,
    content: () =>
      form(
        submit,
        html`<div class="menu-form" ?inert=${busy}>${setup.content()}</div>
        <footer class="menu-form-end">
          <p role="alert" class=${error ? "failed" : nothing}>${error || status}</p>
          <div class="ui-modal-actions">
            ${button({ id: `${setup.prefix}CancelBtn`, label: "Cancel", onTap: dismiss })}${setup.tools?.()}
            ${button({ id: `${setup.prefix}SaveBtn`, label: setup.saveLabel(), look: "main", busy })}
          </div>
        </footer>`,
      ),
  });
  return { redraw };
}
