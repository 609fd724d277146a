/*
 * Builds the fixed list of 40 made-up guests for demo orders by crossing ten first names with four
 * columns. Nothing is random, so the list comes out the same on each run.
 */
import type { OrderMetadata } from "../../../src/services/orders/rules/order-document";

const FIRST_NAMES = ["Maria", "James", "Aisha", "Tom", "Grace", "Noah", "Chloé", "Daniel", "Emma", "Samuel"];
const LAST_NAMES = [
  "Lopez",
  "Carter",
  "Khan",
  "Becker",
  "Kim",
  "Williams",
  "Martin",
  "Ortiz",
  "Nowak",
  "Green",
];
const STREETS = [
  ...["Pearl Street", "Congress Street", "Danforth Street", "Wharf Lane", "Spring Street"],
  ...["Munjoy Street", "Forest Avenue", "Cobb Avenue", "Brighton Avenue", "Park Street"],
];

type Guest = Pick<OrderMetadata, "customerName" | "customerPhone" | "deliveryAddress">;

/** Guests who give their name. Their numbers are of the range that is kept for stories. */
export const GUESTS = FIRST_NAMES.flatMap((first, row) =>
  Array.from({ length: 4 }, (_, column): Guest => {
    // The steps 0, 3, 6 and 9 stay apart modulo ten, so a first name gets four different last
    // names: row 2, column 3 gives 11 % 10 = 1.
    const last = LAST_NAMES[(row + column * 3) % LAST_NAMES.length];
    const houseNumber = 9 + row * 37 + column * 8;
    return {
      customerName: `${first} ${last}`,
      customerPhone: `(207) 555-01${50 + row * 4 + column}`,
      deliveryAddress: `${houseNumber} ${STREETS[(row + column) % STREETS.length]}, Portland, ME 0410${1 + (column % 2)}`,
    };
  }),
);
