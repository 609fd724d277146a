/*
 * Opens a small form over the page in which one day or a range is chosen, and hands the choice to
 * the board through chooseDays. The draft lives in the variables of open() and reaches the board
 * only when the form is submitted, while Clear resets the board at once. The module's close
 * variable holds the way to take down the current popup, so opening again first removes the one
 * before.
 */
import { html, nothing, render } from "lit-html";
import { currentTime } from "../../../base/clock";
import { dateText, MINUTE, startOfDay } from "../../../base/time";
import { button } from "../../../ui/controls/button";
import { checkBox } from "../../../ui/controls/choices";
import { chooseDays, getView } from "../board/view";
import { openDatePicker } from "./hooks";
import "./date-picker.css";

/** Which days the board shows: today, another day, or several. Closes by itself when nobody decides. */

let close = () => {};

export function startDatePicker(): void {
  openDatePicker.fill(open);
}

function open(): void {
  close();
  const now = currentTime();
  const { days } = getView();
  // Starts from what the board shows now, so a chosen range opens as a range and no choice opens
  // on today.
  let isRange = days?.to !== undefined;
  let from = dateText(days?.from ?? now);
  let to = dateText(days?.to ?? days?.from ?? now);

  const layer = document.createElement("div");
  layer.id = "datePickerModal";
  layer.className = "date-picker-layer";
  const anchor = document.getElementById("dateButton")?.getBoundingClientRect();
  // Kept at least 8 pixels from the left edge and, where there is room, clear of the right one: in
  // a window 1000 wide, a button at 700 gives min(700, 554) = 554.
  const left = Math.max(8, Math.min(anchor?.left ?? 20, innerWidth - 446));
  const top = Math.max(8, Math.min((anchor?.bottom ?? 14) + 6, innerHeight - 460));

  const apply = () => {
    const start = readDay(from);
    if (start !== undefined) {
      // A second day that cannot be read falls back to the first. Days in the wrong order are
      // swapped: from the 10th to the 3rd becomes the 3rd to the 10th. Today on its own is passed
      // as undefined, just as Clear does.
      const end = (isRange && readDay(to)) || start;
      const isToday = !isRange && start === startOfDay(currentTime());
      const days = { from: Math.min(start, end), ...(isRange && { to: Math.max(start, end) }) };
      chooseDays(isToday ? undefined : days);
    }
    close();
  };
  const pick = (daysAgo: number) => () => {
    const day = new Date(currentTime());
    // setDate rolls over month ends: one day before 1 March is the last day of February.
    day.setDate(day.getDate() - daysAgo);
    from = dateText(day);
    to = from;
    isRange = false;
    draw();
  };
  const field = (id: string, label: string, value: string, set: (text: string) => void) =>
    html`<label for=${id}>${label}</label>
      <input id=${id} type="date" .value=${value} @input=${({ target }: Event) => set((target as HTMLInputElement).value)} />`;
  const draw = () =>
    render(
      html`<form
        class="ps-date-picker-popup"
        style="left:${left}px;top:${top}px"
        @submit=${(event: Event) => {
          event.preventDefault();
          apply();
        }}
      >
        <header><h2>Date filter</h2>${button({ label: "Close", shape: "bare", look: "quiet", sign: "cross", onTap: close })}</header>
        <p class="date-picker-modes">
          ${checkBox({
            label: "Range",
            checked: isRange,
            onChange(checked) {
              isRange = checked;
              draw();
            },
          })}
          ${button({ label: "Today", onTap: pick(0) })}${button({ label: "Yesterday", onTap: pick(1) })}
          ${button({
            label: "Clear",
            onTap: () => {
              chooseDays(undefined);
              close();
            },
          })}
        </p>
        ${field("datePickerFrom", isRange ? "From" : "Date", from, (text) => {
          from = text;
        })}
        ${
          isRange
            ? field("datePickerTo", "To", to, (text) => {
                to = text;
              })
            : nothing
        }
        <footer>${button({ label: "Cancel", onTap: close })}${button({ label: "OK", look: "main" })}</footer>
      </form>`,
      layer,
    );

  const onKey = (event: KeyboardEvent) => {
    if (event.key !== "Escape") return;
    event.stopPropagation();
    close();
  };
  // The arrow looks up close when the time is over. Passing close itself would hand over the value
  // from before the assignment below, which does nothing.
  const timer = setTimeout(() => close(), 2 * MINUTE);
  close = () => {
    clearTimeout(timer);
    removeEventListener("keydown", onKey, true);
    layer.remove();
    // Back to doing nothing, so that a later call cannot take down a popup that is already gone.
    close = () => {};
  };
  // Listens in the capture phase, so Escape is handled here before it gets to listeners further
  // down the page.
  addEventListener("keydown", onKey, true);
  // a tap beside it also works the button that it meant
  layer.addEventListener("click", ({ target, clientX, clientY }) => {
    if (target !== layer) return;
    close();
    // The layer is gone by then, so elementFromPoint finds what lay under it.
    setTimeout(() =>
      document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>("button, [role]")?.click(),
    );
  });
  // Must come after close is assigned, because the template gives its buttons the function that
  // close holds at this moment.
  draw();
  document.body.append(layer);
  const day = layer.querySelector<HTMLInputElement>("#datePickerFrom")!;
  day.focus();
  try {
    day.showPicker();
  } catch {
    // without a tap right before, the browser leaves the calendar to the next one
  }
}

function readDay(text: string): number | undefined {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(text) ?? [];
  // Built from its parts, the day begins at local midnight and can be compared with startOfDay; an
  // ISO date given as text would be read as UTC.
  return day === undefined ? undefined : new Date(Number(year), Number(month) - 1, Number(day)).getTime();
}
