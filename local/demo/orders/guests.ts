import type { OrderMetadata } from "../../../src/services/orders/rules/order-document";

/** Guests who give their name. Their numbers are of the range that is kept for stories. */
export const GUESTS = [
  ["Maria Lopez", "(207) 555-0111", "18 Pearl Street, Portland, ME 04101"],
  ["James Carter", "(207) 555-0112", "402 Congress Street, Apt 3, Portland, ME 04101"],
  ["Aisha Khan", "(207) 555-0113", "77 Danforth Street, Portland, ME 04102"],
  ["Tom Becker", "(207) 555-0114", "9 Wharf Lane, Portland, ME 04101"],
  ["Grace Kim", "(207) 555-0115", "250 Spring Street, Unit 12, Portland, ME 04102"],
  ["Noah Williams", "(207) 555-0116", "31 Munjoy Street, Portland, ME 04101"],
  ["Chloé Martin", "(207) 555-0117", "640 Forest Avenue, Portland, ME 04101"],
  ["Daniel Ortiz", "(207) 555-0118", "5 Cobb Avenue, Portland, ME 04102"],
  ["Emma Nowak", "(207) 555-0119", "1200 Brighton Avenue, Portland, ME 04102"],
  ["Samuel Green", "(207) 555-0120", "88 Park Street, Apt 2, Portland, ME 04101"],
].map(
  ([customerName, customerPhone, deliveryAddress]): Pick<
    OrderMetadata,
    "customerName" | "customerPhone" | "deliveryAddress"
  > => ({ customerName, customerPhone, deliveryAddress }),
);
