import { doc, serverTimestamp, setDoc } from "firebase/firestore";
import { awaitAnswer, awaitWrite, branchCollection } from "../cloud/branch";
import { askForDocument } from "../cloud/follow";
import { getRestaurantContext } from "../identity/context";
import { type Costs, readCosts } from "./rules/costs";

/** What the branch's costs are, from the cloud itself. Fails when it does not answer: a cost of 0 would be a profit. */
export async function loadCosts(branch = getRestaurantContext().branch): Promise<Costs> {
  return readCosts((await awaitAnswer(askForDocument(documentOf(branch)))).data());
}

/** Older fields of the document stay. */
export function saveCosts(branch: string, costs: Costs): Promise<void> {
  const fields = {
    ...costs,
    laborByDayOfWeek: { ...costs.laborByDayOfWeek },
    rentMode: "monthly",
    billsMode: "monthly",
    updatedAt: serverTimestamp(),
  };
  return awaitWrite(setDoc(documentOf(branch), fields, { merge: true }));
}

function documentOf(branch: string) {
  return doc(branchCollection("settings", branch), "reportsExpenseConfig");
}
