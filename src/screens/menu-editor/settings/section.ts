import type { TemplateResult } from "lit-html";
import type { BranchSettings } from "../../../services/cloud/branch-settings";
import type { View } from "../../../services/menu/views";

/** Settings, as a section knows them. */
export interface Settings {
  branch: string;
  /**
   * What the branch has set, as this device knows it and with what was changed here. Nothing until it is read: what is saved
   * before that would be made from a guess.
   */
  stored(): BranchSettings | undefined;
  /** All menus of the branch. Nothing until the cloud has told. */
  views(): readonly View[] | undefined;
  redraw(): void;
}

/** One section while it is shown. It draws from what is stored, and asks for another drawing when there is news. */
export interface SectionView {
  /** Beside the title, also while the section is folded. */
  head?(): unknown;
  content?(): TemplateResult;
  /** Settings are closed. */
  end?(): void;
}

export type OpenSection = (settings: Settings) => SectionView;
