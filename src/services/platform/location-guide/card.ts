/*
 * Draws the card that leads somebody through giving the location permission or switching the
 * location on. It is a plain function of the state and keeps nothing itself: a tap goes to one of
 * the handlers, and a change shows once the caller renders the card again. The language picks the
 * words and the writing direction; the mode picks the steps, the main button and the example
 * picture.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { button } from "../../../ui/controls/button";
import { tabs } from "../../../ui/controls/tabs";
import { COPY, type Language } from "./texts";
import "./guide.css";

/** What is missing: the app may not know the location, or the tablet's location is switched off. */
export type Mode = "permission" | "location_off";

export interface Card {
  mode: Mode;
  language: Language;
  /** What the last tap led to. */
  status: string;
  /**
   * Changes nothing but `data-granted` on the status line. When false the attribute is left out
   * altogether, as lit would otherwise write the word "false".
   */
  isGranted: boolean;
  /** Android is asking the person just now. */
  isAsking: boolean;
}

/**
 * The buttons and tabs get these as bare functions, so an implementation must not rely on `this`.
 */
export interface CardActions {
  choose(language: Language): void;
  askPermission(): void;
  openLocationSettings(): void;
  openAppSettings(): void;
  checkAgain(): void;
}

export function guideCard(card: Card, actions: CardActions): TemplateResult {
  const texts = COPY[card.language];
  // A mode's name is also the key of its texts, so a new mode needs an entry of that name in each
  // language.
  const { title, subtitle, stepsTitle, steps } = texts[card.mode];
  const languages = Object.entries(COPY) as [Language, (typeof COPY)[Language]][];
  const mainButton =
    card.mode === "permission"
      ? button({
          label: texts.permission.btnAllow,
          look: "pay",
          large: true,
          busy: card.isAsking,
          onTap: actions.askPermission,
        })
      : button({
          label: texts.location_off.btnOpenLoc,
          look: "main",
          large: true,
          onTap: actions.openLocationSettings,
        });
  // The `lang` attribute wants hyphens, so a code such as `xx_YY` is written as `xx-YY`; only the
  // first underscore is replaced.
  return html`<section
    class="location-guide-card"
    role="dialog"
    aria-modal="true"
    aria-labelledby="location-guide-title"
    dir=${texts.dir}
    lang=${card.language.replace("_", "-")}
  >
    ${tabs({
      label: "Language",
      options: languages.map(([value, { langLabel }]) => ({ value, label: langLabel })),
      chosen: card.language,
      onChoose: actions.choose,
    })}
    <header>
      <div><h1 id="location-guide-title">${title}</h1><p>${rich(subtitle)}</p></div>
      <span class="location-guide-pin" aria-hidden="true">📍</span>
    </header>
    <div class="location-guide-main">
      <div class="location-guide-steps">
        <h2>${stepsTitle}</h2>
        <ol>${steps.map((step) => html`<li>${rich(step)}</li>`)}</ol>
      </div>
      <p class="location-guide-status" data-granted=${card.isGranted || nothing} role="status">${rich(card.status)}</p>
      <div class="location-guide-buttons">
        ${mainButton}
        ${button({ label: texts.btnSettings, large: true, onTap: actions.openAppSettings })}
        ${button({ label: texts.btnRecheck, large: true, onTap: actions.checkAgain })}
      </div>
    </div>
    <figure>
      <figcaption>${texts.exampleCaption}</figcaption>
      ${card.mode === "permission" ? permissionPicture(card.language) : settingsPicture(card.language)}
    </figure>
  </section>`;
}

/** Android's own question, whose buttons are English on these tablets. */
function permissionPicture(language: Language): TemplateResult {
  const { svgDialogTitle, svgDialogSub } = COPY[language].permission;
  return phone(
    "Android permission example",
    html`<div class="location-guide-question">
      <span class="location-guide-circle">📍</span>
      <strong>${svgDialogTitle}</strong>
      <small>${svgDialogSub}</small>
      <span class="location-guide-choice" data-right>While using the app</span>
      <span class="location-guide-choice">Only this time</span>
      <span class="location-guide-choice">Don't allow</span>
    </div>`,
  );
}

function settingsPicture(language: Language): TemplateResult {
  // Menu paths are fixed to left-to-right, or a right-to-left language would turn the order around
  // the arrows.
  return phone(
    "Settings steps example",
    html`<strong dir="ltr">Settings → Apps → Corvanta</strong>
      <small dir="ltr">Permissions → Location</small>
      <span class="location-guide-row" dir="ltr">Location <b>Allow</b></span>
      <span class="location-guide-circle" data-right>✓</span>
      <strong class="location-guide-good">${COPY[language].location_off.svgTurnOn}</strong>`,
  );
}

function phone(name: string, screen: TemplateResult): TemplateResult {
  // As one named image, the drawn choices are not offered to a screen reader as buttons that could
  // be pressed.
  return html`<div class="location-guide-phone" role="img" aria-label=${name}><div>${screen}</div></div>`;
}

/** Every second part stands between <b> and </b>. */
function rich(text: string): unknown[] {
  // "Tap <b>Allow</b> now" splits into "Tap ", "Allow" and " now", and index 1 becomes bold. A
  // text that begins with the tag gives an empty first part, so the count still holds. The tags
  // must come in pairs, or the rest of the text changes places. lit inserts the parts as text, so
  // other tags would show as written.
  return text.split(/<\/?b>/).map((part, index) => (index % 2 === 1 ? html`<b>${part}</b>` : part));
}
