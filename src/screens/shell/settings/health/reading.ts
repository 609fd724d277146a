import {
  collection,
  doc,
  getCountFromServer,
  getDocFromServer,
  getDocsFromServer,
  limit,
  type Query,
  query,
  where,
} from "firebase/firestore";
import { awaitAnswer, branchCollection } from "../../../../services/cloud/branch";
import { type CheckedDay, needsReview, type OrderReport, possibleDays } from "./summary";

/** From the server itself: that nothing is wrong is its word alone, never that of an empty copy. */

interface LastCheck {
  day: string;
  time: number;
  toReview: OrderReport[];
}

/** Nothing when the branch has not been checked yet. It is little to read, as every opening of Settings does. */
export async function readLastCheck(now: number): Promise<LastCheck | undefined> {
  const days = await awaitAnswer(
    Promise.all(
      possibleDays(now).map((day) => getDocFromServer(doc(branchCollection("reconciliationDaily"), day))),
    ),
  );
  const [newest] = days
    .filter((day) => day.exists())
    .map((day) => ({ day: day.id, time: Number(day.data().lastCheckedAtMs) || 0 }))
    .sort((one, other) => other.time - one.time);
  if (!newest) return undefined;
  // a query of its own: on a long day they could be among those that are not read
  const found = await readReports(query(reportsOf(newest.day), where("alertable", "==", true)));
  return { ...newest, toReview: found.filter(needsReview) };
}

const MOST = 300;

export async function readCheckedDay({ day, time, toReview }: LastCheck): Promise<CheckedDay> {
  const all = reportsOf(day);
  const count = async (orders: Query) => (await awaitAnswer(getCountFromServer(orders))).data().count;
  const [reports, checked, matching] = await Promise.all([
    readReports(query(all, limit(MOST))),
    count(all),
    count(query(all, where("match", "==", true))),
  ]);
  const byId = new Map([...reports, ...toReview].map((report) => [report.id, report]));
  return { lastCheckedAt: time, reports: [...byId.values()], checked, matching };
}

const reportsOf = (day: string) => collection(branchCollection("reconciliationReports"), day, "orders");

async function readReports(reports: Query): Promise<OrderReport[]> {
  const { docs } = await awaitAnswer(getDocsFromServer(reports));
  return docs.map((report) => ({ id: report.id, fields: report.data() }));
}
