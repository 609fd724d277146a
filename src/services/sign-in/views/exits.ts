import { html, nothing, type TemplateResult } from "lit-html";
import { button } from "../../../ui/controls/button";

/** The ways out of a step between the sign-in and the work. */
export interface Exits {
  /** To the step before this one, or to the screen that is at work. */
  goBack?: (() => void) | undefined;
  /** Not there while the page still works for another restaurant: that one has the PINs. */
  logOut?: (() => void) | undefined;
}

/** Below what is chosen. */
export function exits({ goBack, logOut }: Exits): TemplateResult {
  return html`${goBack ? button({ label: "← Back", onTap: goBack }) : nothing}
  ${logOut ? button({ label: "Logout", look: "quiet", onTap: logOut }) : nothing}`;
}

/** Beside the heading of a long form. */
export function exitsInCorners({ goBack, logOut }: Exits): TemplateResult {
  return html`${goBack ? html`<div class="gate-corner gate-corner-back">${exits({ goBack })}</div>` : nothing}
  ${logOut ? html`<div class="gate-corner">${exits({ logOut })}</div>` : nothing}`;
}
