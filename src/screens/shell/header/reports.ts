import { currentTime } from "../../../base/clock";
import { dateText } from "../../../base/time";
import { windowOf } from "../board/days";
import { getView } from "../board/view";
import { openReports } from "./hooks";

/** The reports of the days that the board shows. */
export function openReportsPage(): void {
  const { start, end } = windowOf(getView().days, currentTime());
  openReports({ start: dateText(start), end: dateText(end) });
}
