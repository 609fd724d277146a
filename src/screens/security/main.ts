import { html, render, type TemplateResult } from "lit-html";
import { getRestaurantContext } from "../../services/identity/context";
import { startSignIn } from "../../services/sign-in/sign-in";
import { page } from "../../ui/content/page";
import { button } from "../../ui/controls/button";
import { showToast } from "../../ui/overlays/toast";
import { sign } from "../../ui/signs";
import { type Area, enter, isOpen } from "./access";
import { readAskedDialogs } from "./address";
import { openCustomers } from "./customers/customers";
import { openLogs } from "./logs";
import { openEmployees } from "./staff/employees";
import { knownRoles, mayDiscard, rolePanels, startRoles } from "./staff/role-panels";
import "./main.css";

const root = document.body.appendChild(document.createElement("div"));
let logOut: () => Promise<void>;

startSignIn({
  element: root,
  login: { title: "Security", subtitle: "Owner Login", footer: "Roles & Permissions are branch-scoped" },
  device: "none",
  async onSignedIn(_, askAndLogOut) {
    logOut = async () => {
      if (await mayDiscard()) await askAndLogOut();
    };
    draw();
    const asked = readAskedDialogs(location.search);
    if (asked.employees) await showEmployees();
    if (asked.customers) await showCustomers();
    if (!asked.employees && !asked.customers) await enterArea("manageEmployees");
  },
});

async function enterArea(area: Area): Promise<boolean> {
  const wasOpen = isOpen("manageEmployees");
  const isIn = await enter(area);
  if (!wasOpen && isOpen("manageEmployees")) startRoles(draw);
  return isIn;
}

async function showEmployees(): Promise<void> {
  if (await enterArea("manageEmployees")) openEmployees(knownRoles());
}

async function showCustomers(): Promise<void> {
  if (await enterArea("customerList")) openCustomers();
}

async function showLogs(): Promise<void> {
  if (await enterArea("logs")) openLogs();
}

function exit(): void {
  window.close();
  // browsers close only windows that a screen has opened
  setTimeout(
    () => showToast("The browser keeps this window open. Close its tab.", "info", { place: "top" }),
    300,
  );
}

function draw(): void {
  const nowhere = history.length > 1 ? undefined : "No other screen was open in this window.";
  render(
    page({
      title: "Security",
      subtitle: `Branch: ${getRestaurantContext().branch}`,
      actions: html`${button({ label: "Logs", sign: "clock", onTap: showLogs })}
      ${button({ label: "Employees", sign: "person", onTap: showEmployees })}
      ${button({ label: "Customers", sign: "search", onTap: showCustomers })}
      ${button({ label: "← Back", look: "quiet", disabled: nowhere, onTap: () => history.back() })}
      ${button({ label: "Exit", look: "quiet", onTap: exit })}
      ${button({ label: "Logout", look: "quiet", onTap: logOut })}`,
      content: isOpen("manageEmployees") ? rolePanels() : locked(),
    }),
    root,
  );
}

function locked(): TemplateResult {
  return html`<div class="security-locked">
    ${sign("lock")}
    <p>Roles and permissions are for those who manage employees.</p>
    ${button({ label: "Enter PIN", look: "main", large: true, onTap: () => enterArea("manageEmployees") })}
  </div>`;
}
