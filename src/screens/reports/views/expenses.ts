/*
 * Keeps one branch's running costs in module state, lets them be edited, and works out what they
 * leave of the sales in the days shown. readExpenses fills the state; a valid entry goes through
 * changeCosts, which updates it at once, redraws, and saves half a second after the last change.
 * The card and the printed lines both start from workOut, so they show the same sums. A read gives
 * way to a pending save, as it would otherwise replace what was just entered.
 */
import { html, type TemplateResult } from "lit-html";
import { messageOf } from "../../../base/text";
import { readTypedAmount, readTypedRate } from "../../../base/typed-amount";
import { UnsentWrite } from "../../../services/cloud/branch";
import { loadCosts, saveCosts } from "../../../services/expenses/expenses";
import {
  type CostName,
  type Costs,
  type Expenses,
  expensesOf,
  readCosts,
} from "../../../services/expenses/rules/costs";
import { card } from "../../../ui/content/card";
import { switchBox } from "../../../ui/controls/choices";
import { numberField } from "../../../ui/controls/field";
import { sign } from "../../../ui/signs";
import { rangeOf } from "../run";
import { redraw, type Shown } from "../state";
import { formatCurrency } from "../texts";

/** What the restaurant costs, entered once, and what it leaves of the sales. For owners alone. */

/** Of the branch that they were read for. Until then there is nothing to change, and nothing is saved over them. */
let known: { branch: string; costs: Costs } | undefined;
/**
 * One line of status for reading and saving alike; whoever sets it has to redraw.
 */
let note = "";
/** Costs are entered once: from then on their sums are what matters. */
let isNew = false;
/** As somebody is typing them: "12." is on its way to 12.5. */
let typed: Record<string, string> = {};
/**
 * Set from the first change until its save has been tried. While it is set, readExpenses leaves
 * the costs alone.
 */
let waiting: ReturnType<typeof setTimeout> | undefined;
/** Changed here since the last save. */
let unsaved = new Set<CostName>();

const SAVED = "Configure once · auto-saves to your branch";
const SAVE_AFTER = 500;

/** With each run, as somebody may have changed them elsewhere. */
export async function readExpenses(branch: string): Promise<void> {
  // A change is waiting or being saved, and the cloud may still have the old value.
  if (waiting !== undefined) return;
  // Costs of another branch go before the load starts, so they are not shown if it fails. Those of
  // the same branch stay and remain usable after a failed read.
  if (known?.branch !== branch) known = undefined;
  try {
    const costs = await loadCosts(branch);
    // somebody was faster, and still types
    if (waiting !== undefined) return;
    known = { branch, costs };
    unsaved = new Set();
    // With rent, daily labor and all weekdays at 0 the sum is 0, and the fields open by
    // themselves; any rent keeps them closed. Typing does not work this out again, so the first
    // entry does not shut the fields under somebody's hands.
    isNew = costs.rentAmount + costs.laborDailyAmount + Math.max(...costs.laborByDayOfWeek) === 0;
    note = SAVED;
    // Without typed text the fields show the numbers just read.
    typed = {};
  } catch (error) {
    note = `The expenses could not be read: ${messageOf(error)}`;
  }
  redraw();
}

/**
 * Takes the change into a fresh copy, so the sums follow at once, and starts the wait anew. Three
 * changes within half a second become one save that names all three.
 */
function changeCosts(name: CostName, next: Partial<Costs>): void {
  if (!known) return;
  // Held for the save, which must go to the branch the entry was made for, even if another one is
  // read meanwhile.
  const { branch } = known;
  const costs = { ...known.costs, ...next };
  known = { branch, costs };
  unsaved.add(name);
  clearTimeout(waiting);
  const timer = setTimeout(async () => {
    // Taken out before the save starts: what changes while it runs gathers in the emptied set and
    // belongs to the next save.
    const names = [...unsaved];
    unsaved.clear();
    const say = (text: string) => {
      note = text;
      redraw();
    };
    // The names go back into the set, so the next save carries them again together with its own.
    const tellFailure = (error: unknown) => {
      for (const name of names) unsaved.add(name);
      say(`Not saved: ${messageOf(error)}`);
    };
    try {
      await saveCosts(branch, asStored(costs), names);
      say(SAVED);
    } catch (error) {
      // The write has not gone out yet but may still do so. Its message shows at once, and its
      // `end` later brings either the saved note or the failure.
      if (error instanceof UnsentWrite) {
        say(error.message);
        error.end.then(() => say(SAVED), tellFailure);
      } else tellFailure(error);
    }
    // A change made during the save has put its own timer here. Clearing that one would let a read
    // overwrite a change not yet saved.
    if (waiting === timer) waiting = undefined;
  }, SAVE_AFTER);
  waiting = timer;
  redraw();
}

/** What was typed, as it will be read again. */
function asStored(costs: Costs): Costs {
  // Spreading the list into an object gives the days the keys "0" to "6", the form handed to
  // readCosts here. Saving and working out both pass through this, so the sums shown match what is
  // sent.
  return readCosts({ ...costs, laborByDayOfWeek: { ...costs.laborByDayOfWeek } });
}

interface Worked extends Expenses {
  days: number;
  salesBase: number;
  feePercent: string;
}

/**
 * Gives nothing unless the costs belong to the branch of the run shown; otherwise one branch's
 * rent would be taken from another's sales.
 */
function workOut({ run, report }: Shown): Worked | undefined {
  if (known?.branch !== run.branch) return undefined;
  const { start, end } = rangeOf(run.days);
  const days: { weekday: number; part: number }[] = [];
  // Steps by calendar date, not by 24 hours, so a day on which the clocks change still counts
  // once. From Monday 00:00 to late Wednesday it gives the weekdays 1, 2 and 3.
  for (const day = new Date(start); day.getTime() <= end; day.setDate(day.getDate() + 1)) {
    days.push({ weekday: day.getDay(), part: 1 });
  }
  const costs = asStored(known.costs);
  const { salesBase, card } = report.figures;
  // Two places for the labels: 2.9 becomes "2.90".
  const feePercent = costs.merchantFeePercent.toFixed(2);
  return { ...expensesOf(costs, { days, salesBase, card }), days: days.length, salesBase, feePercent };
}

/** For the printed summary. */
export function expenseLines(shown: Shown): string[] {
  const worked = workOut(shown);
  if (!worked) return ["The expenses were not read."];
  const amounts: [string, number][] = [
    ["Expense Rent", worked.rent],
    ["Expense Labor", worked.labor],
    ["Expense Bills", worked.utilities],
    ["Expense Food+Clean+Packaging", worked.food],
    [`Merchant Fee (${worked.feePercent}%)`, worked.cardFee],
    ["Expense Total", worked.total],
    ["Net After Expenses", worked.net],
  ];
  return [
    `Expense Range Days: ${worked.days}`,
    ...amounts.map(([label, cents]) => `${label}: ${formatCurrency(cents)}`),
  ];
}

export function expenses(shown: Shown): TemplateResult {
  const worked = workOut(shown);
  // The note stands alone here, so a failed read is still told. The check of `known` also narrows
  // its type for the lines below.
  if (!worked || !known) return card("Expenses", html`<p class="quiet" role="status">${note}</p>`);
  const { costs } = known;
  return card(
    "Expenses",
    html`${results(worked)}
      <details ?open=${isNew}>
        <summary>${sign("pencil")}<span role="status">${note}</span></summary>
        ${inputs(costs)}
      </details>`,
  );
}

/**
 * The costs that are a single number, so that `amount` can use the key for reading and changing
 * alike. The switch and the list of days need their own ways.
 */
type Amount = Exclude<keyof Costs, "laborWeeklyEnabled" | "laborByDayOfWeek">;

/**
 * In the order of getDay, where Sunday is 0: the place in this list is also the place in
 * laborByDayOfWeek.
 */
const WEEKDAYS = ["Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"];

function inputs(costs: Costs): TemplateResult {
  // Draws one field. `key` names the typed text and the cost to save; `take` turns the number into
  // the change. Wednesday's labor has the key "laborByDayOfWeek.3", so that day is saved by its
  // own name.
  const field = (
    key: CostName,
    label: string,
    value: number,
    take: (value: number) => Partial<Costs>,
    units: { before?: string; after?: string } = {},
  ) => {
    // The dollar sign in front decides which reader is used. A negative number counts as
    // unreadable, so it shows the error and changes nothing.
    const read = (text: string) => {
      const entered = (units.before === "$" ? readTypedAmount : readTypedRate)(text);
      return entered !== undefined && entered >= 0 ? entered : undefined;
    };
    // Typed text goes before the stored number, or a redraw would turn "12." into "12" while
    // somebody is typing.
    const text = typed[key] ?? String(value);
    return html`<div data-expense-key=${key}>
      ${numberField({
        name: `expense-${key}`,
        label,
        value: text,
        ...units,
        ...(typed[key] !== undefined &&
          read(text) === undefined && { error: `This is no amount. ${value} still counts.` }),
        onInput(next) {
          typed[key] = next;
          const entered = read(next);
          if (entered === undefined) redraw();
          else changeCosts(key, take(entered));
        },
      })}
    </div>`;
  };
  const amount = (key: Amount, label: string, units: { before?: string; after?: string }) =>
    field(key, label, costs[key], (value) => ({ [key]: value }), units);
  // Called by WEEKDAYS.map, which passes the place as `day`. The change builds a new list with
  // that one day replaced, and the known list stays as it was.
  const ofDay = (label: string, day: number) =>
    field(
      `laborByDayOfWeek.${day}`,
      label,
      costs.laborByDayOfWeek[day] ?? 0,
      (value) => ({
        laborByDayOfWeek: costs.laborByDayOfWeek.map((old, at) => (at === day ? value : old)),
      }),
      { before: "$" },
    );
  return html`<div class="expenses-inputs">
    ${amount("rentAmount", "Monthly Rent", { before: "$", after: "/ mo" })}
    ${amount("insuranceUtilitiesAmount", "Monthly Utilities", { before: "$", after: "/ mo" })}
    ${amount("foodCleanPackagingRatio", "Food + Clean + Packaging", { after: "ratio of sales" })}
    ${amount("merchantFeePercent", "Merchant Fee", { after: "% of card sales" })}
    <div data-expense-key="laborWeeklyEnabled">
      ${switchBox({
        label: "Per day of week",
        hint: "Use a different amount per day of week",
        checked: costs.laborWeeklyEnabled,
        onChange: (laborWeeklyEnabled) => changeCosts("laborWeeklyEnabled", { laborWeeklyEnabled }),
      })}
    </div>
    ${
      costs.laborWeeklyEnabled
        ? html`<div data-labor-week class="expenses-week">${WEEKDAYS.map(ofDay)}</div>`
        : html`<div data-labor-default>
            ${amount("laborDailyAmount", "Labor Daily", { before: "$", after: "/ day" })}
          </div>`
    }
  </div>`;
}

function results(worked: Worked): TemplateResult {
  const rows: [id: string, label: string, value: string][] = [
    ["expenseRangeDays", "Range Days", String(worked.days)],
    ["expenseBaseSalesTotal", "Sales Base", formatCurrency(worked.salesBase)],
    ["expenseRentTotal", "Rent Expense", formatCurrency(worked.rent)],
    ["expenseLaborTotal", "Labor Expense", formatCurrency(worked.labor)],
    ["expenseBillsTotal", "Utilities Expense", formatCurrency(worked.utilities)],
    ["expenseFoodCleanPackagingTotal", "Food + Clean + Packaging", formatCurrency(worked.food)],
    [
      "expenseMerchantFeeTotal",
      `Merchant Fee (${worked.feePercent}% × card)`,
      formatCurrency(worked.cardFee),
    ],
    ["expenseOverallTotal", "Total Expense", formatCurrency(worked.total)],
    ["expenseNetAfterAll", "Net After Expenses", formatCurrency(worked.net)],
  ];
  // The mark for a negative amount goes by the formatted text, so it depends on formatCurrency
  // putting the minus after the dollar sign.
  return html`<dl class="expenses-results">
    ${rows.map(
      ([id, label, value]) =>
        html`<div><dt>${label}</dt><dd id=${id} class="ui-number ${value.startsWith("$-") ? "late" : ""}">${value}</dd></div>`,
    )}
  </dl>`;
}
