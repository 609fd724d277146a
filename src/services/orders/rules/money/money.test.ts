import { expect, test } from "vitest";
import type { OrderDoc } from "../order-document";
import file from "./cases.json";
import { moneyOf, moneyOfAll, type OrderMoney } from "./money";
import { type Payment, paidFiguresAfter, payOrder } from "./pay";

interface Case {
  shows: string;
  order?: OrderDoc;
  orders?: OrderDoc[];
  edit?: OrderDoc;
  waiting?: Payment[];
  money: Partial<OrderMoney>;
}
const cases = file.cases as unknown as Case[];

test.each(cases.map((each) => [each.shows, each] as const))(
  "%s",
  (_, { order, orders, edit, waiting, money }) => {
    let row: OrderDoc = { ...order, ...edit, ...(edit && paidFiguresAfter(order!, edit)) };
    for (const payment of waiting ?? []) row = { ...row, ...payOrder(row, payment) };
    expect(orders ? moneyOfAll(orders) : moneyOf(row)).toEqual({ ...file.nothing, ...money });
  },
);
