/*
 * Builds the Copy and Paste buttons for the forms of dishes and of option groups. Copy asks the
 * form for its fields and stores them with their kind; Paste hands a stored draft of the same kind
 * back to the form. The form supplies both functions, so nothing here knows its fields.
 */
import { recordOf, textOf } from "../../../../base/text";
import { button } from "../../../../ui/controls/button";
import { showToast } from "../../../../ui/overlays/toast";
import { createCopied } from "../copies/copied";

/** One form of a dish or of a group of options, carried to another place of the menu. All order screens of a device share it. */

const KEY = "m2QuickClipboardV1";

type Kind = "item" | "customization";
type Draft = Record<string, unknown>;

const copied = createCopied(KEY);

/**
 * Both kinds are kept under one key, so the type decides: a copied dish is no draft for a
 * customization form, whose Paste button then stays disabled.
 */
function readDraft(kind: Kind): Draft | undefined {
  const { type, payload } = copied.read();
  return textOf(type) === kind ? recordOf(payload) : undefined;
}

const WORDS = {
  item: {
    name: "Item",
    empty: "Open an item first or enter a name before copying.",
    copy: "Copy",
    paste: "Paste",
  },
  customization: {
    name: "Customization",
    empty: "Open a customization first or add at least one option before copying.",
    copy: "📋 COPY",
    paste: "📌 PASTE",
  },
};

/** `read` answers nothing as long as there is nothing worth copying. */
export function clipboardButtons(
  kind: Kind,
  {
    read,
    paste,
    onCopied,
  }: { read: () => Draft | undefined; paste: (draft: Draft) => void; onCopied: () => void },
) {
  const { name, empty, copy: copyLabel, paste: pasteLabel } = WORDS[kind];
  const word = name.toLowerCase();
  const prefix = kind === "item" ? "quick" : "cust";
  // Read when the buttons are built, not at the tap. After a copy they have to be built again for
  // Paste to offer the new draft; onCopied tells the form when.
  const draft = readDraft(kind);
  return {
    paste: button({
      id: `${prefix}PasteBtn`,
      label: pasteLabel,
      title: `Paste copied ${word} fields into this form`,
      disabled: draft ? undefined : `Copy ${kind === "item" ? "an" : "a"} ${word} first.`,
      onTap() {
        if (!draft) return;
        paste(draft);
        showToast(`✅ ${name} pasted. Adjust the place if needed, then save.`, "success", { ttlMs: 2_600 });
      },
    }),
    copy: button({
      id: `${prefix}CopyBtn`,
      label: copyLabel,
      title: `Copy current ${word} fields`,
      onTap() {
        // Read at the tap, so the copy holds what is in the form at that moment. An empty answer
        // leaves the former copy in place.
        const payload = read();
        if (!payload) {
          showToast(empty, "error");
          return;
        }
        copied.write({ type: kind, payload, copiedAt: Date.now() });
        onCopied();
        showToast(`✅ ${name} copied. Open another place and press Paste.`, "success", { ttlMs: 2_600 });
      },
    }),
  };
}
