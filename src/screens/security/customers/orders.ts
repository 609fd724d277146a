/*
 * Opens a window with the orders of one customer, read from the cloud and not taken from the list
 * behind it. `openCustomerOrders` keeps one value, `orders`, which goes from loading to loaded or
 * failed, with a redraw after each step; a retry runs the same `load`. `readOrders` asks by three
 * phone fields and makes one list of the answers. The other functions turn the loose fields of an
 * order into the text of its cells.
 */
import { query, where } from "firebase/firestore";
import { html } from "lit-html";
import { centsOf } from "../../../base/money";
import { firstText, messageOf, textOf } from "../../../base/text";
import { readTime } from "../../../base/time";
import { branchCollection } from "../../../services/cloud/branch";
import { getRestaurantContext } from "../../../services/identity/context";
import { stateOf } from "../../../services/orders/rules/state";
import { badge } from "../../../ui/content/badge";
import type { Rows } from "../../../ui/content/rows";
import { table } from "../../../ui/content/table";
import { button } from "../../../ui/controls/button";
import { openModal } from "../../../ui/overlays/modal";
import { type Found, readAll } from "../cloud";
import { dollars, momentText } from "../texts";
import type { CustomerSummary } from "./summary";

/** Every order under a customer's phone number, over the list of customers. */
export async function openCustomerOrders(customer: CustomerSummary): Promise<void> {
  let orders: Rows<Found> = { state: "loading" };

  async function load(): Promise<void> {
    // Needed for the retry, which starts from the failed state.
    orders = { state: "loading" };
    modal.redraw();
    try {
      orders = { state: "loaded", rows: await readOrders(customer) };
    } catch (error) {
      orders = { state: "failed", message: `Failed to load orders: ${messageOf(error)}`, retry: load };
    }
    modal.redraw();
  }

  const close = () => modal.close();
  const modal = openModal({
    title: `${customer.name || "Customer"} • ${customer.phone}`,
    size: "large",
    onDismiss: close,
    content: () => html`<div class="security-bar">
        <p class="security-status" role="status">${statusText(orders)}</p>
        ${button({ label: "Back to Customers", sign: "back", onTap: close })}
      </div>
      <div class="security-rows">
        ${table({
          label: "Orders",
          content: orders,
          emptyText: "No orders found.",
          key: ({ id }) => id,
          columns: COLUMNS,
        })}
      </div>`,
  });
  await load();
}

const COLUMNS = [
  { title: "Order", cell: (order: Found) => html`<strong>${formatOrderNumber(order)}</strong>` },
  { title: "Created", cell: ({ fields }: Found) => momentText(fields.createdAt) },
  {
    title: "Type",
    cell: ({ fields }: Found) => firstText(fields.type, fields.orderType, fields.paymentType, "—"),
  },
  { title: "Status", cell: ({ fields }: Found) => statusBadge(fields) },
  { title: "Total", number: true, cell: ({ fields }: Found) => dollars(centsOf(fields.total)) },
];

/**
 * A status that is no key here gets the look "off", but keeps its own text.
 */
const LOOKS: Record<string, Parameters<typeof badge>[0]> = {
  paid: "paid",
  partial: "partlyPaid",
  pending: "unpaid",
  unpaid: "unpaid",
};

function statusBadge(order: Found["fields"]) {
  // Cancelled goes before the payment: such an order can still have the payment status "paid" and
  // would be shown by that.
  if (stateOf(order) === "cancelled") return badge("off", "cancelled");
  const status = firstText(order.paymentStatus, order.orderStatus, order.status, "—");
  return badge(LOOKS[status] ?? "off", status);
}

function statusText(orders: Rows<Found>): string {
  if (orders.state === "loading") return "Loading…";
  if (orders.state === "failed") return "Failed to load orders";
  return `Showing ${orders.rows.length} orders • Branch ${getRestaurantContext().branch}`;
}

/** Newest first. Orders hold the phone in one of three fields, and one of them may be refused. */
async function readOrders({ phoneNormalized, phoneRaw, phone }: CustomerSummary): Promise<Found[]> {
  // The query compares the exact text, so the phone must be asked for as it was typed. If that is
  // not known, `phone` holds the normalized number.
  const typed = phoneRaw || phone;
  const wanted = [
    ["customerPhoneNormalized", phoneNormalized],
    ["customerPhone", typed],
    // an order that has it there alone counts in the list, too
    ["phone", typed],
  ] as const;
  const queries = wanted.map(([field, value]) =>
    query(branchCollection("orders"), where(field, "==", value)),
  );
  // With `Promise.all` one refused query would lose the orders that the others have found.
  const reads = await Promise.allSettled(queries.map(readAll));
  // An order that fits more than one field is in here more than once; the map below keeps one for
  // each id.
  const found = reads.flatMap((read) => (read.status === "fulfilled" ? read.value : []));
  const refusal = reads.find((read) => read.status === "rejected");
  // Without this, a refusal with nothing found would read as "No orders found.". If another query
  // has found orders, these are shown.
  if (refusal && found.length === 0) throw refusal.reason;
  // its tickets are listed, too
  const orders = [...new Map(found.map((order) => [order.id, order])).values()].filter(
    ({ fields }) => stateOf(fields) !== "replaced",
  );
  // An order without a readable time counts as 0 and goes to the end.
  const timeOf = ({ fields }: Found) => readTime(fields.createdAt) ?? 0;
  return orders.sort((one, other) => timeOf(other) - timeOf(one));
}

function formatOrderNumber({ id, fields }: Found): string {
  const [number, letter] = [textOf(fields.orderNumber), textOf(fields.subId)];
  // The end of the id stands in for a missing number: "abcdefgh" gives "#cdefgh".
  if (number === "") return `#${firstText(fields.id, id).slice(-6)}`;
  // The letter is not put twice: "12" with "A" gives "#12A", and so does "12A" with "A".
  return `#${number.endsWith(letter) ? number : number + letter}`;
}
