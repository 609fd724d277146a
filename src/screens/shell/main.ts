import "./start/start";

import { render } from "lit-html";
import { moneyText } from "../../base/money";
import { textOf } from "../../base/text";
import { getDeviceName } from "../../services/devices/binding";
import { getChosenRestaurant } from "../../services/identity/account";
import { findAccount } from "../../services/identity/context";
import { restaurantOf } from "../../services/identity/rules/restaurant-record";
import { getDisplayNumber } from "../../services/orders/rules/numbers";
import { isListed } from "../../services/orders/rules/order-list";
import { totalCentsOf } from "../../services/orders/rules/order-row";
import { list } from "../../ui/content/list";
import { page } from "../../ui/content/page";
import type { Rows } from "../../ui/content/rows";
import { button } from "../../ui/controls/button";
import { startBoot } from "./boot/start";
import { cleanDashboardAddress, followMobileLayout } from "./hosted-web";
import { getOrdersFailure, getOrdersState, listOrders, loadOrdersAgain, ordersChanged } from "./orders";
import { signInToShell } from "./sign-in";

followMobileLayout();
const element = document.createElement("div");
element.id = "app-root";
document.body.append(element);
signInToShell(element, (context, logOut) => {
  const { record } = findAccount()!;
  const draw = () =>
    render(
      page({
        title: textOf(restaurantOf(record, getChosenRestaurant())?.name) || "Corvanta",
        subtitle: [context.branch, getDeviceName()].filter(Boolean).join(" · "),
        actions: button({ label: "Logout", onTap: logOut }),
        content: list({
          label: "Today's orders",
          content: todaysOrders(),
          emptyText: "No orders found.",
          key: (order) => order.screenKey,
          row: (order) => ({
            title: `#${getDisplayNumber(order)}`,
            detail: textOf(order.customerName),
            end: textOf(order.paymentStatus),
            amount: moneyText(totalCentsOf(order)),
          }),
        }),
      }),
      element,
    );
  ordersChanged.listen(draw);
  draw();
  startBoot(context);
});
cleanDashboardAddress();

function todaysOrders(): Rows<ReturnType<typeof listOrders>[number]> {
  const state = getOrdersState();
  if (state === "loading") return { state };
  const failure = getOrdersFailure();
  if (failure) return { state: "failed", message: failure.message, retry: () => loadOrdersAgain() };
  return { state: "loaded", rows: listOrders().filter((order) => isListed(order)) };
}
