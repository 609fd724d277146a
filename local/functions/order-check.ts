import { HOUR, MINUTE } from "../../src/base/time";
import type { CardPayment } from "../../src/services/ledger/rules/operations";
import {
  type Difference,
  findDifferences,
  isChecked,
  isOfOlderForm,
} from "../../src/services/orders/rules/money/differences";
import { dayKeyIn, getDisplayNumber } from "../../src/services/orders/rules/numbers";
import type { OrderDoc } from "../../src/services/orders/rules/order-document";
import { everyBranch } from "../auth/accounts";
import { type Database, type StoredDocument, Timestamp } from "../database/types";
import { cardPaymentsOfDay } from "./order-ops";
import { readBranchSettings } from "./orders/store";

/**
 * Goes over the orders of a branch's day: whether what an order says of its money follows from its own lines and
 * payments. It repairs nothing; Settings shows what it finds.
 */

/** What the last check made of an order, in that version of its document. */
interface Seen {
  version: string;
  /** An order can be between two writes: what differs counts once the next check finds it again. */
  verdict: "right" | "doubtful" | "wrong" | "not checked";
}

/** The check, to be run again and again: only orders that have changed since are looked at. */
export function createOrderCheck(database: Database, now: () => number): () => Promise<void> {
  let seen = new Map<string, Seen>();

  async function checkBranch(branch: string): Promise<Map<string, Seen>> {
    const time = now();
    const { timeZone, taxRate } = readBranchSettings(database, branch);
    const { day, orders } = ordersOfDay(database, { branch, time, timeZone });
    const known = new Map(orders.map(({ path }) => [path, seen.get(path)!]));
    if (orders.length === 0) return known;
    const reports = `branches/${branch}/reconciliationReports/${day}/orders`;
    const changed = orders.filter((document) => {
      const before = known.get(document.path);
      return before?.version !== versionOf(document) || before.verdict === "doubtful";
    });
    const cardPayments = changed.length > 0 ? cardPaymentsOfDay(database, branch, day) : undefined;
    // the tills are served in between
    for (let from = 0; from < changed.length; from += AT_ONCE) {
      await database.transaction((transaction) => {
        for (const document of changed.slice(from, from + AT_ONCE)) {
          const { path, fields } = document;
          const id = idOf(path);
          const order: OrderDoc = { ...fields, id };
          const { differences, isOld } = look(order, taxRate, cardPayments?.get(id));
          const verdict = judge(differences, isOld, known.get(path)?.verdict);
          known.set(path, { version: versionOf(document), verdict });

          const report = `${reports}/${id}`;
          if (verdict === "doubtful") continue;
          if (!differences) transaction.delete(report);
          else
            transaction.set(report, {
              orderId: id,
              orderNumber: getDisplayNumber(order),
              checkedAtMs: time,
              match: verdict === "right",
              alertable: verdict === "wrong" && !isOld,
              itemParityMode: "enforce",
              mismatchFields: differences,
            });
        }
      });
    }
    // an order that somebody has deleted for good is none to review
    const ids = new Set(orders.map(({ path }) => idOf(path)));
    const left = database.query({ collection: reports }).filter(({ path }) => !ids.has(idOf(path)));
    await database.transaction((transaction) => {
      for (const { path } of left) transaction.delete(path);
      transaction.merge(`branches/${branch}/reconciliationDaily/${day}`, { lastCheckedAtMs: time });
    });
    return known;
  }

  return async () => {
    const known = [];
    for (const branch of everyBranch(database)) known.push(...(await checkBranch(branch)));
    seen = new Map(known);
  };
}

/** Checks all branches now and every quarter of an hour. The function given back ends it. */
export function startOrderCheck(database: Database, now: () => number): () => Promise<void> {
  const check = createOrderCheck(database, now);
  let running: Promise<void>;
  const run = () => {
    running = check().catch((error) => console.error("[LOCAL CLOUD] The orders were not checked:", error));
  };
  run();
  const timer = setInterval(run, 15 * MINUTE);
  return () => {
    clearInterval(timer);
    return running;
  };
}

/** What cannot be worked out does not add up either. It must not keep all others from their check. */
function look(order: OrderDoc, taxRate: number, cardPayments: CardPayment[] | undefined) {
  try {
    const differences = isChecked(order) && findDifferences(order, taxRate, cardPayments);
    return { differences, isOld: isOfOlderForm(order) };
  } catch {
    return { differences: ["totalCents" as const], isOld: false };
  }
}

function judge(
  differences: false | Difference[],
  isOld: boolean,
  before: Seen["verdict"] | undefined,
): Seen["verdict"] {
  if (!differences) return "not checked";
  if (differences.length === 0) return "right";
  return isOld || before === "doubtful" || before === "wrong" ? "wrong" : "doubtful";
}

const AT_ONCE = 100;

const idOf = (path: string) => path.slice(path.lastIndexOf("/") + 1);

const versionOf = ({ updateTime: { seconds, nanos } }: StoredDocument) => `${seconds}.${nanos}`;

/** Today's orders of the branch. Until there are some, yesterday's still get their last changes. */
function ordersOfDay(
  database: Database,
  { branch, time, timeZone }: { branch: string; time: number; timeZone: string },
): { day: string; orders: StoredDocument[] } {
  let [start, end] = [startOfDayIn(time, timeZone), time];
  const find = () =>
    database.query({
      collection: `branches/${branch}/orders`,
      where: [
        ["createdAt", ">=", Timestamp.fromMillis(start)],
        ["createdAt", "<=", Timestamp.fromMillis(end)],
      ],
    });
  let orders = find();
  if (orders.length === 0) {
    end = start - 1;
    start = startOfDayIn(end, timeZone);
    orders = find();
  }
  return { day: dayKeyIn(start, timeZone), orders };
}

/** To the millisecond: days begin at other times where clocks change. */
function startOfDayIn(time: number, timeZone: string): number {
  const day = dayKeyIn(time, timeZone);
  let [before, start] = [time - 26 * HOUR, time];
  while (start - before > 1) {
    const middle = Math.floor((before + start) / 2);
    if (dayKeyIn(middle, timeZone) === day) start = middle;
    else before = middle;
  }
  return start;
}
