import { textOf, wordOf } from "../../base/text";
import { readTime } from "../../base/time";
import { readCollection, readDocument } from "./documents";
import { getBranchSafe } from "./place";

/** One of the branch's menus, as screens show it: the counter's, the kiosks', the one at the tables. */
export interface View {
  id: string;
  name: string;
  /** "m2" for a quick menu, "new_panel" for one of cards; empty where the branch decides. */
  systemType?: string;
}

/** The newest first. Asks the cloud itself. */
export async function readViews(branch = getBranchSafe()): Promise<View[]> {
  const documents = await readCollection(`branches/${branch}/views`);
  const createdAt = new Map(documents.map((view) => [view.id, readTime(view.get("createdAt")) ?? 0]));
  return documents
    .map((view) => ({
      id: view.id,
      name: textOf(view.get("name")) || view.id,
      systemType: wordOf(view.get("systemType")),
    }))
    .sort((one, other) => createdAt.get(other.id)! - createdAt.get(one.id)!);
}

/** Those that New Order can open: the quick menus. */
export async function readOrderViews(branch = getBranchSafe()): Promise<View[]> {
  const [views, ofBranch] = await Promise.all([
    readViews(branch),
    readDocument(`branches/${branch}`).catch(() => undefined),
  ]);
  const usual = wordOf(ofBranch?.get("systemType"));
  return views.filter(({ systemType }) => (systemType || usual) === "m2");
}
