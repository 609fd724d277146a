import { doc, serverTimestamp, setDoc } from "firebase/firestore";
import { awaitAnswer, awaitWrite, branchCollection } from "../cloud/branch";
import { askForDocument } from "../cloud/follow";
import { getRestaurantContext } from "../identity/context";
import { type CostName, type Costs, partOf, readCosts } from "./rules/costs";

/** What the branch's costs are, from the cloud itself. Fails when it does not answer: a cost of 0 would be a profit. */
export async function loadCosts(branch = getRestaurantContext().branch): Promise<Costs> {
  return readCosts((await awaitAnswer(askForDocument(documentOf(branch)))).data());
}

/** Only these of them: somebody else may be changing the others. Older fields of the document stay. */
export function saveCosts(branch: string, costs: Costs, names: readonly CostName[]): Promise<void> {
  const fields = {
    ...partOf(costs, names),
    rentMode: "monthly",
    billsMode: "monthly",
    updatedAt: serverTimestamp(),
  };
  return awaitWrite(setDoc(documentOf(branch), fields, { merge: true }));
}

function documentOf(branch: string) {
  return doc(branchCollection("settings", branch), "reportsExpenseConfig");
}
