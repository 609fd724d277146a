import { currentTime } from "../../../base/clock";
import { dateText } from "../../../base/time";
import { windowOf } from "../board/days";
import { getView } from "../board/view";
import { openReports } from "./hooks";

/** The reports of the days that the board shows. The time in the address makes each opening load them anew. */
export function openReportsPage(now = currentTime()): void {
  const { start, end } = windowOf(getView().days, now);
  openReports(`reports.html?start=${dateText(start)}&end=${dateText(end)}&_ts=${now}`);
}
