import { splittableLines } from "../../../../../services/orders/rules/billing/split";
import { addUnits, type OrderLine, takeUnits } from "../../../../../services/orders/rules/items/line";
import type { OrderDoc } from "../../../../../services/orders/rules/order-document";

/** How the dishes of an order lie on the tickets while somebody divides them. */
export interface Division {
  tickets: readonly (readonly OrderLine[])[];
  /** The ticket that was tapped last. */
  active: number;
  /** The line in hand: the next tap on another ticket puts a unit of it there. */
  selected?: { ticket: number; lineId: string; hasMoved?: boolean } | undefined;
}

/** All on the first ticket, with an empty one beside it. */
export function beginDivision(order: OrderDoc): Division {
  return { tickets: [splittableLines(order), []], active: 1 };
}

/** Takes the line into the hand, or lays it down. Whoever taps it right after a move wants to move one more. */
export function tapLine(division: Division, ticket: number, lineId: string): Division {
  const { selected } = division;
  const isInHand = selected?.ticket === ticket && selected.lineId === lineId;
  return { ...division, selected: isInHand && !selected.hasMoved ? undefined : { ticket, lineId } };
}

/**
 * One unit of the line in hand moves to the ticket, where it keeps the name of its line: by that the kitchen knows that it
 * has it. The hand stays where more of it is, so that a tap back undoes.
 */
export function tapTicket(division: Division, target: number): Division {
  const { tickets, selected } = division;
  const next = { ...division, active: target };
  const line = selected && tickets[selected.ticket]?.find(({ lineId }) => lineId === selected.lineId);
  if (!line || selected.ticket === target) return next;
  const { taken, left } = takeUnits(line, 1);
  const there = tickets[target] ?? [];
  const known = there.find(({ lineId }) => lineId === line.lineId);
  const moved = known ? addUnits(known, taken) : taken;
  const isLast = left.quantity <= 0;
  return {
    ...next,
    selected: { ...(isLast ? { ticket: target, lineId: moved.lineId } : selected), hasMoved: true },
    tickets: tickets.map((lines, at) => {
      if (at === selected.ticket)
        return lines.flatMap((each) => (each === line ? (isLast ? [] : left) : each));
      if (at !== target) return lines;
      return known ? lines.map((each) => (each === known ? moved : each)) : [...lines, moved];
    }),
  };
}

export function addTicket(division: Division): Division {
  const { tickets } = division;
  return { ...division, tickets: [...tickets, []], active: tickets.length };
}

/** Why it cannot be split so. */
export function divisionFault({ tickets: [first = [], ...others] }: Division): string {
  if (first.length === 0) return "Ticket A must contain at least one item.";
  return others.some((lines) => lines.length > 0) ? "" : "You must move at least one item to Ticket B.";
}
