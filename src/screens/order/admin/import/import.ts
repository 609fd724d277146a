/*
 * Takes a menu file from the file picker to the stored quick items. The text is parsed first, then
 * two dialogs ask whether to go on and whether to replace or merge, and after that the records are
 * handed to the menu edit. Errors thrown on the way end up in importMenu, which shows them. The
 * messages share one toast slot, so progress, result and refusal follow each other instead of
 * piling up.
 */
import { html } from "lit-html";
import { joinNames, messageOf } from "../../../../base/text";
import { SECOND } from "../../../../base/time";
import { tellIfSlow } from "../../../../base/wait";
import { menuPathFor } from "../../../../services/menu/documents";
import { editQuickMenu } from "../../../../services/menu/edits/quick-records";
import { SAVED_LATER } from "../../../../services/menu/edits/unsent";
import { placeOf } from "../../../../services/menu/place";
import {
  type Import,
  readImportFile,
  takeEntries,
  withImport,
} from "../../../../services/menu/rules/editing/import";
import { findUnsold } from "../../../../services/menu/rules/editing/out-of-reach";
import { titleOf } from "../../../../services/menu/rules/quick/quick-tree";
import { button } from "../../../../ui/controls/button";
import { askConfirm } from "../../../../ui/overlays/dialog";
import { openModal } from "../../../../ui/overlays/modal";
import { showToast } from "../../../../ui/overlays/toast";
import { getState } from "../../state";
import { currentRecords } from "../forms/menu";
import { adminModeEnded } from "../state";

/**
 * A whole menu from a file. Other tills go on with the menu that they have until all of it is there, and what a lost connection
 * holds up goes on by itself.
 */
export async function importMenu(): Promise<void> {
  const file = await chooseFile();
  if (!file) return;
  try {
    const text = await file.text();
    // an order may have begun while the file was chosen
    if (getState().isAdminMode) await importQuickItemsFromJsonText(text);
  } catch (error) {
    console.warn("[QUICK IMPORT] Failed:", error);
    const message = messageOf(error);
    // Messages that already carry the mark are shown as they are; others get the mark and a
    // lead-in, so the sign does not appear twice.
    refuse(message.startsWith("❌") ? message : `❌ Import failed: ${message}`);
  }
}

const SLOW_AFTER = 3 * SECOND;

/**
 * Closes the toast shown last. It starts as an empty function so that the first call of say needs
 * no check.
 */
let closeLast = () => {};

/** What is said next takes the place of what was said before: some of it stays until it is read. */
function say(text: string, kind: "info" | "success" | "warning" | "error", ttlMs = -1): void {
  closeLast();
  closeLast = showToast(text, kind, { ttlMs });
}

const refuse = (text: string) => say(text, "error");

async function importQuickItemsFromJsonText(text: string): Promise<void> {
  const { viewId } = getState();
  // Parsing comes before the dialogs: if it throws, the import ends without a question having been
  // asked.
  const entries = readImportFile(text);
  const target = `${menuPathFor(placeOf({ viewId }))}/m2QuickItems`;
  const isMeant = await askConfirm({
    title: "Import QuickItems now?",
    message: `Target:\n${target}\n\nFile items: ${entries.length}\n\nThis will write documents by their "id".`,
    confirmLabel: "Continue",
  });
  // Declining the first question and leaving the second both give undefined, so one check below
  // ends the import before anything is written.
  const choice = isMeant ? await askReplace() : undefined;
  if (!choice) return;
  const { records, skipped } = takeEntries(entries);
  if (records.length === 0) {
    refuse(`❌ Nothing to import.\nSkipped: ${skipped.length}`);
    return;
  }
  // The time is taken once, outside the edit function, so the records get the same time however
  // often that function is run.
  const now = Date.now();
  const replaces = choice === "replace";
  // The promise is kept without awaiting it here, so that tellIfSlow can watch the running save
  // and show the interim message if it takes longer than SLOW_AFTER.
  const saving = editQuickMenu({ viewId }, (menu) => withImport(menu, records, { replaces, now }));
  const end = await tellIfSlow(saving, SLOW_AFTER, () => {
    const text =
      "The menu is kept on this device and on its way to the cloud. Other tills show it once it is whole.";
    say(text, "info");
  });
  const says = end === "saved" ? `✅ Imported ${records.length} quick items.` : SAVED_LATER;
  // Both texts are empty when there is nothing to report, which makes left falsy and lets the
  // toast close after 5.2 seconds. The unsold dishes are looked up after the save has ended, in
  // the records as they are then.
  const left = skippedText(skipped) + unsoldText(records);
  // what was left out has to be read
  say(says + left, end === "saved" ? "success" : "warning", left ? -1 : 5_200);
}

function unsoldText(records: Import["records"]): string {
  const unsold = findUnsold(
    currentRecords(),
    records.map(({ id }) => id),
  );
  if (unsold.length === 0) return "";
  return `\nNo tap can order ${unsold.length} of them: ${joinNames(unsold.map(titleOf))}. "Add Direct To Cart" in their forms changes that.`;
}

/**
 * The first skipped entry is split off for its details, so the total is the rest plus one: with
 * three skipped, others holds two and the text says 3. An empty list leaves first undefined and
 * gives no text.
 */
function skippedText([first, ...others]: Import["skipped"]): string {
  return first ? `\nSkipped: ${others.length + 1} (first: idx=${first.at}, reason=${first.reason})` : "";
}

function chooseFile(): Promise<File | undefined> {
  const input = document.createElement("input");
  input.type = "file";
  input.accept = ".json,application/json";
  // Settles by one of two events: a choice gives the first file, a cancelled picker gives
  // undefined, which importMenu takes as the end. The handlers are set before the click opens the
  // picker.
  return new Promise((resolve) => {
    input.onchange = () => resolve(input.files?.[0]);
    input.oncancel = () => resolve(undefined);
    input.click();
  });
}

/** Neither of the two is a way out: Escape and ✕ end the import. */
function askReplace(): Promise<"replace" | "merge" | undefined> {
  return new Promise((resolve) => {
    // The one exit for both buttons, for dismissal and for the end of Admin Mode: it drops the
    // listener, closes the dialog and settles the promise. Should it run twice, the promise keeps
    // the first answer.
    const answer = (choice?: "replace" | "merge") => {
      unlisten();
      modal.close();
      resolve(choice);
    };
    // Leaving Admin Mode answers without a choice, so the waiting import ends instead of writing
    // afterwards.
    const unlisten = adminModeEnded.listen(() => answer());
    const modal = openModal({
      title: "Overwrite documents?",
      message:
        "Replace: each dish becomes what the file says of it (recommended for clean import). Its picture and printers stay unless the file names others.\nMerge: what the file does not say of a dish stays.",
      onDismiss: () => answer(),
      ignoreTapBeside: true,
      content: () => html`<div class="ui-modal-actions">
        ${button({ label: "Merge", onTap: () => answer("merge") })}
        ${button({ label: "Replace", look: "main", onTap: () => answer("replace") })}
      </div>`,
    });
  });
}
