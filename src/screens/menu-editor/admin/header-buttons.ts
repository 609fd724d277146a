import { html, type TemplateResult } from "lit-html";
import { editingSign } from "../../../ui/editing-signs";
import { sign } from "../../../ui/signs";
import { shownPage } from "../flow/flow";
import { getState } from "../state";
import { arrangePage } from "./arrange";
import { copyLabel, copyTicked, pasteLabel } from "./copies/copies";
import { PARTS } from "./parts";
import { addNewView, renameCurrentView } from "./views";

/** The buttons of the header, each with what it does. A form or tool fills its entry. */

interface HeaderButton {
  label: string | (() => string);
  /** Also the name of a button without a label. */
  title?: string;
  /** Without one the "+" of the label is its picture. */
  sign?: TemplateResult;
  /** When it is there. */
  isShown?(): boolean;
  /** Why it cannot be used now. */
  disabled?(): string | undefined;
  /** As long as a promise runs, the button is busy. What fails is told with its message. */
  onTap(): unknown;
}

export type HeaderButtonId =
  | "addCardBtn"
  | "autoLayoutBtn"
  | "pasteCardsBtn"
  | "copyCardsBtn"
  | "renameViewBtnHeader"
  | "addViewBtnHeader"
  | "submenuDuplicateBtn"
  | "submenuListToggleBtn";

const onPage = () => shownPage(getState().flow) !== undefined;

export const HEADER_BUTTONS: Record<HeaderButtonId, HeaderButton> = {
  addCardBtn: {
    label: () => (onPage() ? "Add Card" : "Add Category"),
    isShown: () => getState().menu !== undefined,
    onTap: async () => (await PARTS.forms()).openAddCardPanel(),
  },
  autoLayoutBtn: {
    label: "Auto Layout",
    sign: editingSign("cells"),
    disabled() {
      const { viewId, menu } = getState();
      if (viewId === "") return "Please select a view first.";
      return menu ? undefined : "The menu is still loading.";
    },
    onTap: arrangePage,
  },
  pasteCardsBtn: {
    label: pasteLabel,
    sign: editingSign("paste"),
    onTap: async () => (await PARTS.paste()).pasteCopied(),
  },
  copyCardsBtn: { label: copyLabel, sign: editingSign("copy"), onTap: copyTicked },
  renameViewBtnHeader: { label: "Rename View", sign: sign("pencil"), onTap: renameCurrentView },
  addViewBtnHeader: { label: "Add View", onTap: addNewView },
  submenuDuplicateBtn: {
    label: "Duplicate",
    sign: html``,
    isShown: onPage,
    onTap: async () => (await PARTS.duplicate()).duplicateShown(),
  },
  submenuListToggleBtn: {
    label: "",
    title: "Show all submenus in this view",
    sign: sign("down"),
    isShown: onPage,
    onTap: async () => (await PARTS.submenus()).openSubmenuList(),
  },
};
