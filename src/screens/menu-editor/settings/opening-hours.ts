import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import {
  type ScheduleDay,
  WEEK_DAYS,
  type WeekDay,
  type WeeklySchedule,
} from "../../../services/channels/rules/opening-hours";
import { checkBox } from "../../../ui/controls/choices";
import "./opening-hours.css";

/**
 * A row for each day of the week. A closed day keeps its times for when it opens again. `change` hears only what was typed:
 * the day's other time may be newer than this drawing.
 */
export function openingHours(
  hours: WeeklySchedule,
  change: (day: WeekDay, typed: Partial<ScheduleDay>) => void,
): TemplateResult {
  return html`<div class="opening-hours">
    ${WEEK_DAYS.map((name) => {
      const day = hours[name];
      const label = name[0]!.toUpperCase() + name.slice(1);
      const time = (field: "start" | "end", says: string) => html`<div class="ui-input">
        <input
          type="time"
          name=${label}
          aria-label="${label} ${says}"
          ?disabled=${day.closed}
          .value=${live(day[field])}
          @input=${(event: Event) => change(name, { [field]: (event.target as HTMLInputElement).value })}
        />
      </div>`;
      return html`<div class=${day.closed ? "is-closed" : ""}>
        <b>${label}</b>${time("start", "from")}${time("end", "until")}
        ${checkBox({
          label: "Closed",
          checked: day.closed,
          onChange: (closed) => change(name, { closed, enabled: !closed }),
        })}
      </div>`;
    })}
    <p class="setting-note">Set both times: without one, a day counts from or until midnight.</p>
  </div>`;
}

/** To the page a time that lacks its "PM" is an empty one: saved so, guests could order until midnight. */
export function refuseHalfTimes(rowsId: string): void {
  const half = document.querySelector<HTMLInputElement>(`#${rowsId} input:invalid`);
  if (half) throw new Error(`${half.name}: the time is not complete (AM or PM?).`);
}
