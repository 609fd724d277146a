/*
 * Draws one month as a grid of days to pick from, with buttons to the months beside it. The caller
 * keeps the chosen day and passes it in; only the month looked at is kept here, between drawings.
 */
import { html, type TemplateResult } from "lit-html";
import { startOfDay } from "../../../base/time";
import { button } from "../../../ui/controls/button";

const WEEK = ["Su", "Mo", "Tu", "We", "Th", "Fr", "Sa"];

interface Calendar {
  /** The beginning of the chosen day. */
  day: number | undefined;
  now: number;
  onPick: (day: number) => void;
  redraw: () => void;
}

/**
 * The day is kept with the month, so that another choice can be told from mere browsing.
 */
let shown: { day: number | undefined; month: Date } | undefined;

/** It opens at the chosen day again, whichever month somebody has looked at. */
export function forgetMonth(): void {
  shown = undefined;
}

/** A month, and the days around it that fill its weeks. Opens at the chosen day. */
export function calendar({ day, now, onPick, redraw }: Calendar): TemplateResult {
  // Browsing lasts while the chosen day stays the same; a new one brings its own month.
  if (!shown || shown.day !== day) shown = { day, month: new Date(day ?? now) };
  const first = new Date(shown.month.getFullYear(), shown.month.getMonth(), 1);
  const step = (months: number) => () => {
    // Counting from the first avoids skipping a short month, and Date carries month 12 or -1 into
    // the next or previous year.
    shown = { day, month: new Date(first.getFullYear(), first.getMonth() + months, 1) };
    redraw();
  };
  // Six full weeks, as a month of 31 days beginning on a Saturday needs 37 cells. For a first on a
  // Wednesday, getDay() is 3, so the grid begins at day -2, which is the Sunday before.
  const days = Array.from(
    { length: 42 },
    (_, index) => new Date(first.getFullYear(), first.getMonth(), 1 - first.getDay() + index),
  );
  // The cells are local midnights, so a chosen day is marked only if it is exactly one, too.
  const look = (date: Date) =>
    [
      "rt-cal-cell ui-number",
      date.getMonth() === first.getMonth() ? "" : "muted",
      date.getTime() === startOfDay(now) ? "today" : "",
      date.getTime() === day ? "selected" : "",
    ].join(" ");
  return html`<div id="rtCalendarPopover" class="ready-calendar show">
    <header>
      ${button({ label: "Previous month", shape: "bare", look: "quiet", sign: "back", onTap: step(-1) })}
      <b id="rtCalTitle">${first.toLocaleString("en-US", { month: "long", year: "numeric" })}</b>
      ${button({ label: "Next month", shape: "bare", look: "quiet", sign: "forward", onTap: step(1) })}
    </header>
    <div id="rtCalGrid">
      ${WEEK.map((name) => html`<span>${name}</span>`)}
      ${days.map(
        (date) =>
          // "the 5th" mostly is the next one, and an order for a day that is over would be on no board
          html`<button type="button" class=${look(date)} ?disabled=${date.getTime() < startOfDay(now)} @click=${() => onPick(date.getTime())}>${date.getDate()}</button>`,
      )}
    </div>
  </div>`;
}
