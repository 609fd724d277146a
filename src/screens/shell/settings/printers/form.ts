import { readNumber } from "../../../../base/money";
import { ownGroupOf } from "../../../../services/kitchen-print/rules/print-groups";
import {
  type AdvanceSection,
  DEFAULT_FONT_PT,
  defaultAdvanceForExtraPrinter,
  type KitchenPrintV2Printer,
  mergePrinters,
  profileIdForPrinter,
  sanitizePrinter,
  sanitizePrinters,
} from "../../../../services/kitchen-print/rules/printers";

/**
 * The branch's kitchen printers while somebody changes them. Whatever happens makes a new form of the former one. Tickets go
 * by what is stored: nothing in the form counts before it is saved.
 */
export interface PrinterForm {
  /** As the branch had them when the form last heard of them. */
  stored: readonly KitchenPrintV2Printer[];
  drafts: readonly PrinterDraft[];
}

/** A printer as it stands in the form: numbers are what was typed. */
export type PrinterDraft = Omit<
  KitchenPrintV2Printer,
  "fontPt" | "copies" | "leftShiftChars" | "port" | "advance"
> & {
  fontPt: unknown;
  copies: unknown;
  leftShiftChars: unknown;
  port: unknown;
  advance: Record<AdvanceSection, { on: boolean; scale: unknown; bold: boolean; always: boolean }>;
};

export type FormEvent =
  | { kind: "typed"; id: string; fields: Partial<PrinterDraft> }
  | { kind: "added"; id: string }
  | { kind: "deleted"; id: string }
  | { kind: "saving" }
  /** The branch has these by now: somebody has saved, here or elsewhere. */
  | { kind: "stored"; printers: readonly KitchenPrintV2Printer[] };

export const openForm = (stored: readonly KitchenPrintV2Printer[]): PrinterForm => ({
  stored,
  drafts: begin(stored),
});

/** A branch that has stored none begins with the main one. */
const begin = (stored: readonly KitchenPrintV2Printer[]) =>
  stored.length > 0 ? stored : sanitizePrinters([]);

export function afterEvent(form: PrinterForm, event: FormEvent): PrinterForm {
  const { stored, drafts } = form;
  switch (event.kind) {
    case "typed": {
      const change = (draft: PrinterDraft) => (draft.id === event.id ? { ...draft, ...event.fields } : draft);
      return { stored, drafts: drafts.map(change) };
    }
    case "added": {
      const place = drafts.length + 1;
      const advance = defaultAdvanceForExtraPrinter();
      return { stored, drafts: [...drafts, sanitizePrinter({ id: event.id, advance }, place)] };
    }
    case "deleted":
      return { stored, drafts: drafts.filter(({ id }) => id !== event.id) };
    case "saving":
      return { stored, drafts: drafts.map((draft) => withOwnGroup(draft, stored)) };
    case "stored":
      // what is typed and not saved stays, in the list as it is now
      return isChanged(form)
        ? { stored: event.printers, drafts: mergePrinters(stored, printersOf(form), event.printers) }
        : openForm(event.printers);
  }
}

/** A station that nobody sends anything to would never print: a new one takes what the menu sends to its name. */
function withOwnGroup(draft: PrinterDraft, stored: PrinterForm["stored"]): PrinterDraft {
  const isIdle = !draft.isMain && draft.groupIds.length === 0 && !stored.some(({ id }) => id === draft.id);
  return isIdle ? { ...draft, groupIds: [ownGroupOf(draft)] } : draft;
}

/** What would be saved. A field that was left empty is as usual. */
export function printersOf({ stored, drafts }: PrinterForm): KitchenPrintV2Printer[] {
  return drafts.map((draft, at) => {
    // these are noted when it is saved, whatever is typed meanwhile
    const { takesSince, branchSince, replacedAt, untaken } = stored.find(({ id }) => id === draft.id) ?? {};
    return sanitizePrinter(
      {
        ...draft,
        name: draft.name.trim(),
        isMain: at === 0,
        fontPt: readNumber(draft.fontPt) || DEFAULT_FONT_PT,
        profileId: profileIdForPrinter({ id: draft.id }),
        takesSince,
        branchSince,
        untaken,
        replacedAt,
      },
      at + 1,
    );
  });
}

/** A list that an older version has stored is read like the form, or it would seem changed. */
export function isChanged(form: PrinterForm): boolean {
  return JSON.stringify(printersOf(form)) !== JSON.stringify(printersOf(openForm(form.stored)));
}
