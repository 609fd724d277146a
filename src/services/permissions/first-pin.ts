import { getDocsFromServer, limit, query, where } from "firebase/firestore";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { branchCollection } from "../cloud/branch";
import { findRestaurantContext } from "../identity/context";
import { readSettings } from "../platform/settings";

const withBoss = new Set<string>();

/** Where the first PIN of a new branch stands. Nothing once the branch has a boss, or when nobody can say. */
export async function findFirstPinHelp(): Promise<string | undefined> {
  const branch = findRestaurantContext()?.branch;
  if (branch === undefined || withBoss.has(branch)) return undefined;
  try {
    const bosses = query(
      branchCollection("employees", branch),
      where("roleId", "in", ["boss", "admin"]),
      limit(1),
    );
    const found = await withLimit(getDocsFromServer(bosses), 5 * SECOND);
    if (found.empty) return FIRST_PIN + (readSettings().localCloud ? SHOWN_AT_START : GIVEN_AT_SETUP);
    withBoss.add(branch);
  } catch {
    // whoever has a PIN needs no help
  }
  return undefined;
}

const FIRST_PIN = "No boss has a PIN here yet. ";
const SHOWN_AT_START = "Use the new branch's PIN, shown where Corvanta was started.";
const GIVEN_AT_SETUP = "Ask whoever set Corvanta up for the first one.";
