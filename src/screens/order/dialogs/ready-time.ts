/*
 * Lets somebody choose by chips when an order is to be ready and how long before that the kitchen
 * sees it. The choice under way is held in the closure of the dialog, and each tap replaces it and
 * redraws the modal, whose content reads it anew. It reaches the order on Save, while a lead time
 * goes into the state at the tap. The hint and the summary are worked out from the same choice, so
 * they show what Save would take.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { currentTime } from "../../../base/clock";
import { DAY, HOUR, MINUTE, startOfDay, twoDigits } from "../../../base/time";
import {
  noteKitchenLeadTime,
  noteLastChoice,
  type RememberedChoice,
  readLastChoice,
} from "../../../services/orders/ready-time";
import {
  choiceIn,
  choiceOf,
  chosenTime,
  clockText,
  dayText,
  durationText,
  HOURS,
  hourText,
  LEAD_CHOICES,
  MINUTES,
  QUICK_CHOICES,
  WEEKDAYS,
} from "../../../services/orders/rules/ready-time";
import { button } from "../../../ui/controls/button";
import { openModal } from "../../../ui/overlays/modal";
import { showToast } from "../../../ui/overlays/toast";
import { sign } from "../../../ui/signs";
import { getLeadMinutes, getReadyAt } from "../session/details";
import { change } from "../state";
import { calendar, forgetMonth } from "./calendar";
import "./dialogs.css";

/** When the guest fetches the order, by chips: the keyboard stays away. */
export function openReadyTime(): void {
  const readyAt = getReadyAt();
  // The day chips go by this one moment as long as the dialog is open; the quick chips read the
  // clock again at the tap.
  const now = currentTime();
  // An order that has a time opens on it, any other on the choice remembered from before.
  let choice: RememberedChoice = readyAt === undefined ? readLastChoice(now) : choiceOf(readyAt);
  let isCalendarOpen = false;

  const set = (next: RememberedChoice) => {
    choice = next;
    isCalendarOpen = false;
    modal.redraw();
  };
  // A part picked by hand ends a quick choice: if quick were kept, its chip would stay marked
  // beside the new day or hour. The part comes last so that it wins over the old one.
  const pick = (part: RememberedChoice) => set({ ...choice, quick: undefined, time: undefined, ...part });
  const save = () => {
    const time = chosenTime(choice);
    // While parts are missing there is no time: the dialog stays open and the order is not
    // touched.
    if (time === undefined) {
      showToast("Pick day, hour and minute first.", "info", { place: "left", ttlMs: 2400 });
      return;
    }
    change({ readyAt: time });
    noteLastChoice(choice);
    modal.close();
  };
  // Takes only the time off the order. The lead time stays, and so does the choice noted at the
  // last Save.
  const clear = () => {
    change({ readyAt: undefined });
    modal.close();
  };
  // Works at the tap, without Save, so Cancel does not take it back. The redraw moves the hint
  // below the chips to the new minutes.
  const lead = (minutes: number) => {
    change({ leadMinutes: minutes });
    noteKitchenLeadTime(minutes);
    modal.redraw();
  };
  const showCalendar = () => {
    forgetMonth();
    isCalendarOpen = !isCalendarOpen;
    modal.redraw();
  };
  // A tap on the date button bubbles up to here after its own handler has opened the calendar;
  // without the exception for it the calendar would close again at once.
  const hideCalendar = ({ target }: Event) => {
    if (isCalendarOpen && !(target as Element).closest("#rtCalendarPopover, #rtDaysCalendarBtn"))
      showCalendar();
  };

  const modal = openModal({
    title: "Time to send to kitchen",
    size: "large",
    onDismiss: () => modal.close(),
    content: () => html`<div id="m2ReadyTimeModal" class="ready-time" @click=${hideCalendar}>
      ${section(
        "In how long? (from now)",
        chips("rtQuickList", 7, "rt-quick-chip", QUICK_CHOICES, choice.quick, durationText, (quick) =>
          set({ ...choiceIn(quick, currentTime()), quick }),
        ),
      )}
      ${section(
        "Lead time — kitchen prep window",
        html`${chips("rtLeadTimeList", 7, "rt-lead-chip", LEAD_CHOICES, getLeadMinutes(), durationText, lead)}
          <p id="rtLeadHint" class="ready-hint">${leadHint(choice)}</p>`,
      )}
      ${section(
        "Day",
        html`${chips(
          "rtDaysList",
          7,
          "day-chip",
          daysFor(choice.day, now),
          choice.day,
          (day) => dayLabel(day, now),
          (day) => pick({ day }),
        )}
          ${isCalendarOpen ? calendar({ day: choice.day, now, onPick: (day) => pick({ day }), redraw: () => modal.redraw() }) : nothing}`,
        html`<button type="button" id="rtDaysCalendarBtn" class="pick-date" aria-expanded=${isCalendarOpen ? "true" : "false"} @click=${showCalendar}>
          ${sign("calendar")}Pick date
        </button>`,
      )}
      ${section(
        "Hour",
        chips("rtHoursList", 13, "", HOURS, choice.hour, hourText, (hour) => pick({ hour })),
      )}
      ${section(
        "Minute",
        chips("rtMinsList", 13, "", MINUTES, choice.minute, twoDigits, (minute) => pick({ minute })),
      )}
      <footer class="ready-foot">
        ${summary(choice)}
        ${button({ label: "Clear", onTap: clear })}
        ${button({ label: "Cancel", onTap: () => modal.close() })}
        ${button({ label: "Save", look: "main", onTap: save })}
      </footer>
    </div>`,
  });
}

function section(title: string, content: unknown, beside: unknown = nothing): TemplateResult {
  return html`<section><h3>${title}${beside}</h3>${content}</section>`;
}

/**
 * The chosen number is marked by plain equality, and undefined marks none: that is how a part not
 * picked yet looks.
 */
function chips(
  ...[id, columns, look, values, chosen, label, onChoose]: [
    id: string,
    columns: number,
    look: string,
    values: readonly number[],
    chosen: number | undefined,
    label: (value: number) => unknown,
    onChoose: (value: number) => void,
  ]
): TemplateResult {
  return html`<div id=${id} class="ready-chips" style="--columns: ${columns}">
    ${values.map((value) => {
      const isChosen = value === chosen;
      return html`<button
        type="button"
        class="choice-chip rt-chip ${look} ${isChosen ? "selected" : ""}"
        aria-pressed=${isChosen ? "true" : "false"}
        @click=${() => onChoose(value)}
      >${label(value)}</button>`;
    })}
  </div>`;
}

/** A week from today, and the chosen day where it is none of these. */
function daysFor(chosen: number | undefined, now: number): number[] {
  // a day can have an hour less
  const days = Array.from({ length: 7 }, (_, index) => startOfDay(startOfDay(now) + index * DAY + 2 * HOUR));
  // The 2 hours above carry each step over a day of 25 hours: 24 hours after its midnight it is
  // still 23:00 of the same day, 26 hours after it is 1:00 of the next, which is cut to its
  // midnight. The chosen day is compared as a number, so it has to be the start of a day, too.
  return chosen === undefined || days.includes(chosen) ? days : [...days, chosen];
}

function dayLabel(day: number, now: number) {
  // Asked without the chosen day, which would else be found at the end of the row. So a day
  // outside the week gets -1, and with it its weekday and the year.
  const place = daysFor(undefined, now).indexOf(day);
  const date = new Date(day);
  const name = ["Today", "Tomorrow"][place] ?? WEEKDAYS[date.getDay()];
  const year = place < 0 ? `, ${date.getFullYear()}` : "";
  return html`<span class="rt-day-label">${name}</span><small class="rt-day-date">${dayText(day)}${year}</small>`;
}

function leadHint(choice: RememberedChoice): string {
  const lead = getLeadMinutes();
  const time = chosenTime(choice);
  if (time === undefined) return `Kitchen will see the order ${durationText(lead)} before ready time.`;
  // The day is taken from this moment, not from the ready time: for 0:30 with a lead of 45 minutes
  // the kitchen sees the order at 23:45 of the day before.
  const seen = time - lead * MINUTE;
  return `Kitchen will see this order at ${clockText(seen)} on ${dayText(seen)}.`;
}

function summary(choice: RememberedChoice) {
  const time = chosenTime(choice);
  // The same condition under which Save refuses.
  if (time === undefined) return html`<p id="rtSummary" class="empty">Pick day, hour and minute</p>`;
  const day = WEEKDAYS[new Date(time).getDay()];
  return html`<p id="rtSummary">${day}, ${dayText(time)} • ${clockText(time)}</p>`;
}
