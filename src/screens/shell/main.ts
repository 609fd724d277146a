import "./start/start";

import { html, render } from "lit-html";
import { textOf } from "../../base/text";
import { getDeviceName } from "../../services/devices/binding";
import { getChosenRestaurant } from "../../services/identity/account";
import { findAccount } from "../../services/identity/context";
import { restaurantOf } from "../../services/identity/rules/restaurant-record";
import { page } from "../../ui/content/page";
import { button } from "../../ui/controls/button";
import { cleanDashboardAddress, followMobileLayout } from "./hosted-web";
import { signInToShell } from "./sign-in";

followMobileLayout();
const element = document.createElement("div");
document.body.append(element);
signInToShell(element, ({ branch }, logOut) => {
  const { record } = findAccount()!;
  render(
    page({
      title: textOf(restaurantOf(record, getChosenRestaurant())?.name) || "Corvanta",
      subtitle: [branch, getDeviceName()].filter(Boolean).join(" · "),
      actions: button({ label: "Logout", onTap: logOut }),
      content: html`<p>The orders board is not part of this version yet.</p>`,
    }),
    element,
  );
});
cleanDashboardAddress();
