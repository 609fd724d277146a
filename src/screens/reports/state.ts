import { currentTime } from "../../base/clock";
import { messageOf } from "../../base/text";
import { DAY, dateText } from "../../base/time";
import type { DayRange } from "../../services/frames/messages";
import { getRestaurantContext } from "../../services/identity/context";
import { isCounted } from "../../services/orders/rules/sales/takings";
import { createDrawing } from "../../ui/drawing";
import type { ListName } from "./figures/lists";
import { type Sort, type SortedOrders, sortOrders } from "./figures/sorting";
import { type Report, reportOn } from "./figures/summary";
import type { ReportRights } from "./gate";
import { type Run, readRun } from "./run";

/** What the screen shows, and for whom. */
interface State {
  /** Of the employee whose PIN opened the reports; nothing while they are locked. */
  rights?: ReportRights | undefined;
  /** As the fields say. Figures follow when they are run. */
  days: DayRange;
  isRunning: boolean;
  /** How much of a long run is read, in percent. */
  percent?: number | undefined;
  failure: string;
  list: ListName;
  sort: Sort;
  run?: Run;
  shown?: Shown | undefined;
}

/** A run as these rights show it. */
export interface Shown {
  run: Run;
  report: Report;
  orders: SortedOrders;
}

const today = () => dateText(currentTime());

export const state: State = {
  days: { start: today(), end: today() },
  isRunning: false,
  failure: "",
  list: "paid",
  sort: { key: "datetime", isDescending: true },
};

export const { onDraw, redraw } = createDrawing();

export function change(next: Partial<State>): void {
  Object.assign(state, next);
  redraw();
}

export function lock(): void {
  change({ rights: undefined, shown: undefined });
}

export function unlock(rights: ReportRights): void {
  const { list } = state;
  const isWithheld = (list === "edited" && !rights.edited) || (list === "deleted" && !rights.deleted);
  change({ rights, list: isWithheld ? "paid" : list });
  show();
}

/** Whoever has not the right to see no-shows sees none, but for those that were paid: without them the drawer would not agree. */
function show(): void {
  const { run, rights } = state;
  if (!run || !rights) return;
  const sales = rights.noShow
    ? run.sales
    : run.sales.filter((sale) => sale.kind !== "no-show" || isCounted(sale));
  const report = reportOn(sales, run.payouts);
  const orders = sortOrders(report, rights.edited);
  change({ shown: { run, report, orders } });
  const prepare = () => {
    if (state.shown?.orders === orders && orders.prepare()) setTimeout(prepare, 50);
  };
  if (sales.length <= MOST_PREPARED) setTimeout(prepare, 500);
}

/** With more of them, each column would hold up the till: they are sorted when somebody asks for it. */
const MOST_PREPARED = 20_000;

let newest: AbortController | undefined;

/** So many days are there at once. More of them say how far they are, and can be given up. */
const SHORT = 7 * DAY;

/** Reads the days that the fields say. Of two runs the newer one holds; one that fails leaves the figures there are. */
export async function runReports(): Promise<void> {
  newest?.abort();
  const run = new AbortController();
  const { signal } = run;
  newest = run;
  const days = { start: state.days.start || today(), end: state.days.end || today() };
  const known = state.run?.days;
  const isOther = known?.start !== days.start || known.end !== days.end;
  const isLong = Date.parse(days.end) - Date.parse(days.start) >= SHORT;
  const progress = (share: number) => {
    const percent = Math.floor(share * 100);
    if (!signal.aborted && percent !== state.percent) change({ percent });
  };
  // nobody may take them for those of the days that were asked for
  change({
    days,
    isRunning: true,
    percent: isLong ? 0 : undefined,
    failure: "",
    ...(isOther && { shown: undefined }),
  });
  try {
    const { branch } = getRestaurantContext();
    const read = await readRun(branch, days, isLong ? { signal, progress } : { signal });
    if (signal.aborted) return;
    state.run = read;
    show();
  } catch (error) {
    if (signal.aborted) return;
    change({ failure: `Failed to run reports: ${messageOf(error)}` });
    show();
  } finally {
    if (newest === run) change({ isRunning: false, percent: undefined });
  }
}

/** Gives the run up. The figures that there were stand there again. */
export function stopReports(): void {
  newest?.abort();
  newest = undefined;
  change({ isRunning: false, percent: undefined });
  show();
}
