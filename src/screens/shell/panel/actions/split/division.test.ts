/*
 * Plays taps on a division and compares what then lies on each ticket. Taps are written as one
 * string, run through the division functions one after another, and the tickets are turned into
 * short texts with quantity, line and price.
 */
import { expect, test } from "vitest";
import { addTicket, beginDivision, type Division, divisionFault, tapLine, tapTicket } from "./division";

/**
 * Three soups for 10 do not divide evenly, which shows the rounding. The teas share an item but
 * not a line, so they must stay apart, and the voided cake must not appear on a ticket.
 */
const items = [
  { lineId: "soup", itemId: "soup", name: "Soup", quantity: 3, totalPrice: 10 },
  { lineId: "tea", itemId: "tea", name: "Tea", quantity: 1, totalPrice: 2 },
  { lineId: "tea 2", itemId: "tea", name: "Tea", quantity: 1, totalPrice: 2 },
  { lineId: "gone", itemId: "cake", name: "Cake", quantity: 1, totalPrice: 4, voided: true },
];

/** "A soup": a tap on that line there, "B": one on the ticket, "+": on Add. */
function tap(division: Division, taps: string): Division {
  // Line ids may hold spaces: "A tea 2" is ticket 0 and line "tea 2".
  return taps.split(", ").reduce((now, each) => {
    if (each === "+") return addTicket(now);
    const [letter = "", ...line] = each.split(" ");
    const ticket = letter.charCodeAt(0) - 65;
    return line.length > 0 ? tapLine(now, ticket, line.join(" ")) : tapTicket(now, ticket);
  }, division);
}

/**
 * Rounded only for show: two soups at 10 / 3 read 6.67.
 */
const told = ({ tickets }: Division) =>
  tickets.map((lines) =>
    lines
      .map(({ lineId, quantity, unitPrice }) => `${quantity} ${lineId} ${(quantity * unitPrice).toFixed(2)}`)
      .join(", "),
  );

// In the last case the second tap lays the tea down again, so B receives nothing.
test.each([
  ["B", ["3 soup 10.00, 1 tea 2.00, 1 tea 2 2.00", ""]],
  ["A soup, B", ["2 soup 6.67, 1 tea 2.00, 1 tea 2 2.00", "1 soup 3.33"]],
  ["A soup, B, A soup, B", ["1 soup 3.33, 1 tea 2.00, 1 tea 2 2.00", "2 soup 6.67"]],
  ["A soup, B, B, B", ["1 tea 2.00, 1 tea 2 2.00", "3 soup 10.00"]],
  ["A soup, B, B, B, A", ["1 tea 2.00, 1 tea 2 2.00, 1 soup 3.33", "2 soup 6.67"]],
  ["A tea, B, A tea 2, B", ["3 soup 10.00", "1 tea 2.00, 1 tea 2 2.00"]],
  ["A tea, +, C, B", ["3 soup 10.00, 1 tea 2 2.00", "1 tea 2.00", ""]],
  ["A tea, A tea, B", ["3 soup 10.00, 1 tea 2.00, 1 tea 2 2.00", ""]],
])("%s", (taps, tickets) => {
  expect(told(tap(beginDivision({ items }), taps))).toEqual(tickets);
});

test("an order is split once two tickets have something", () => {
  const begun = beginDivision({ items });
  expect(divisionFault(begun)).toContain("to Ticket B");
  expect(divisionFault(tap(begun, "+, A tea, C"))).toBe("");
  const all = tap(begun, "A soup, B, B, B, A tea, B, A tea 2, B");
  expect(divisionFault(all)).toContain("Ticket A must");
});
