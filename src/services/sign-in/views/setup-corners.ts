import { html, nothing, type TemplateResult } from "lit-html";
import { button } from "../../../ui/controls/button";

export interface SetupActions {
  /** The installation is a device now. */
  bound: () => Promise<void>;
  /** To the restaurant before this one, or to the choice of one. */
  goBack?: () => void;
  /** Not there while the device still works for another restaurant: that one has the PINs. */
  logOut?: () => void;
}

/** The ways out of setting a device up. */
export function setupCorners({ goBack, logOut }: SetupActions): TemplateResult {
  return html`${goBack ? html`<div class="gate-corner gate-corner-back">${button({ label: "← Back", onTap: goBack })}</div>` : nothing}
  ${logOut ? html`<div class="gate-corner">${button({ label: "Logout", look: "quiet", onTap: logOut })}</div>` : nothing}`;
}
