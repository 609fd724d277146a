import type { TemplateResult } from "lit-html";

/**
 * What stands behind a tile: one setting, or a few that belong together. It draws at once from what the device knows, and
 * asks for another drawing when there is news.
 */
export interface SettingsPage {
  content(): TemplateResult;
  /** Asked before somebody leaves it: no when that would throw away what is entered there. */
  mayLeave?(): Promise<boolean>;
  /** The board is to be seen beside it, as it is now. */
  isBesideBoard?: true;
  /** Somebody has left it, by Back or with Settings as a whole. */
  end?(): void;
}

/** Settings, as a page or an action behind a tile knows them. */
export interface Settings {
  redraw(): void;
  /** For what leads to another screen. */
  close(): void;
  /** Asks for a PIN by itself. */
  logOut(): Promise<void>;
}

export type OpenSettingsPage = (settings: Settings) => SettingsPage;
