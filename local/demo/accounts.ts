import type { NewAccount } from "../auth/accounts";
import { BRANCH, OWNER, RESTAURANT } from "./restaurant";

/** Of all demo accounts. */
export const PASSWORD = "counter-demo";

const withBranches = (name: string, ...branchCodes: string[]) => ({
  name,
  branchCode: branchCodes[0]!,
  branchCodes,
});
const TWO_BRIDGES = withBranches("Two Bridges Diner", "B1", "B2");
const NORTH = { uid: "demo_north", email: "north@corvanta.test", ...withBranches("North", "N1") };
const SOUTH = { uid: "demo_south", email: "south@corvanta.test", ...withBranches("South", "S1", "S2") };

export const ACCOUNTS: Omit<NewAccount, "password">[] = [
  {
    uid: OWNER.uid,
    email: OWNER.email,
    restaurant: {
      ...withBranches(RESTAURANT.name, BRANCH),
      address: RESTAURANT.address,
      phone: RESTAURANT.phone,
    },
  },
  { uid: "demo_two", email: "two@corvanta.test", restaurant: TWO_BRIDGES },
  {
    uid: "demo_manager",
    email: "manager@corvanta.test",
    restaurant: { name: "Kim", accountType: "manager", managerRestaurants: [NORTH, SOUTH] },
  },
  { uid: "demo_new", email: "new@corvanta.test", restaurant: withBranches("Fresh Start", "FRESH") },
  { uid: "demo_none", email: "none@corvanta.test" },
];

/** They look like the demo restaurant, but for the name, and have taken a few orders today. */
export const SMALL_BRANCHES = { B1: TWO_BRIDGES, B2: TWO_BRIDGES, N1: NORTH, S1: SOUTH, S2: SOUTH };

/** It has never had one: each of its counters looks for its printer by itself. */
export const WITHOUT_PRINTERS = "B2";
