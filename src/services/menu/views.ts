import { textOf } from "../../base/text";
import { readTime } from "../../base/time";
import { readCollection } from "./documents";
import { getBranchSafe } from "./place";

/** One of the branch's menus, as screens show it: the counter's, the kiosks', the one at the tables. */
export interface View {
  id: string;
  name: string;
}

/** The newest first. Asks the cloud itself. */
export async function readViews(branch = getBranchSafe()): Promise<View[]> {
  const documents = await readCollection(`branches/${branch}/views`);
  const createdAt = new Map(documents.map((view) => [view.id, readTime(view.get("createdAt")) ?? 0]));
  return documents
    .map((view) => ({ id: view.id, name: textOf(view.get("name")) || view.id }))
    .sort((one, other) => createdAt.get(other.id)! - createdAt.get(one.id)!);
}
