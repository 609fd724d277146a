import { doc, getDocFromServer } from "firebase/firestore";
import { awaitAnswer, branchCollection } from "../cloud/branch";
import { getRestaurantContext } from "../identity/context";
import { type Costs, readCosts } from "./rules/costs";

/** What the branch's costs are, from the cloud itself. Fails when it does not answer: a cost of 0 would be a profit. */
export async function loadCosts(branch = getRestaurantContext().branch): Promise<Costs> {
  const document = doc(branchCollection("settings", branch), "reportsExpenseConfig");
  return readCosts((await awaitAnswer(getDocFromServer(document))).data());
}
