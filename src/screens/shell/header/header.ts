/*
 * Renders the bar at the top of the shell and renders it again whenever the view or the orders
 * change. The chosen tab and days are not kept here but read from getView at each draw, so a tap
 * on a tab only calls chooseTab. The one state of its own is whether a refresh is running. Other
 * taps go to hooks that further modules fill, or straight to the drawer and the settings.
 */
import { html, render, type TemplateResult } from "lit-html";
import { currentTime } from "../../../base/clock";
import { ordersChanged } from "../../../services/counter/orders";
import { button } from "../../../ui/controls/button";
import { daysText } from "../board/days";
import { type BoardTab, chooseTab, getView, TABS, viewChanged } from "../board/view";
import { openSettings } from "../settings/open";
import { openDrawer } from "./drawer";
import { openDatePicker, openNewOrder, openTodaysNet } from "./hooks";
import { clearMenuCacheAndReload } from "./refresh";
import "./header.css";

/** What can be done without an order, and which orders the board shows. */
export function startHeader(place: HTMLElement, logOut: () => Promise<void>): void {
  let isRefreshing = false;
  const refresh = async () => {
    isRefreshing = true;
    draw();
    await clearMenuCacheAndReload();
    // Reached with the page still standing when clearMenuCacheAndReload returns early because the
    // page may not be loaded now; the button must then stop showing itself as busy.
    isRefreshing = false;
    draw();
  };
  const draw = () => render(header({ isRefreshing, refresh, logOut }), place);
  viewChanged.listen(draw);
  // "Yesterday" is another day after midnight
  ordersChanged.listen(draw);
  draw();
}

/**
 * Changes nothing while it builds the bar; what it is given is used in the tap handlers and for
 * the busy sign.
 */
function header(props: {
  isRefreshing: boolean;
  refresh: () => Promise<void>;
  logOut: () => Promise<void>;
}): TemplateResult {
  const { tab, days } = getView();
  return html`<div class="header-round">
      ${button({ label: "Settings", sign: "gear", shape: "stacked", title: "Settings", onTap: () => void openSettings(props.logOut) })}
      ${button({ label: "Drawers", sign: "banknote", shape: "stacked", title: "Cash Drawer", onTap: openDrawer })}
      ${button({
        label: "Profit",
        sign: "dollar",
        shape: "stacked",
        title: "Today's Net Profit (after expenses)",
        onTap: openTodaysNet,
      })}
    </div>
    <div id="dateButton" class="header-date">
      ${button({
        label: `${daysText(days, currentTime())} ▼`,
        title: "Select Date",
        onTap: openDatePicker,
      })}
    </div>
    <div class="header-tabs" role="group" aria-label="Orders">
      ${TAB_NAMES.map((each) => tabButton(each, each === tab))}
    </div>
    <div class="header-end">
      ${button({
        label: "Refresh",
        sign: "refresh",
        shape: "stacked",
        look: "quiet",
        title: "Clear menu cache and reload (one tap = clean refresh)",
        busy: props.isRefreshing,
        onTap: () => void props.refresh(),
      })}
      ${button({
        label: "New Order",
        sign: "plus",
        shape: "stacked",
        look: "main",
        title: "New Order",
        onTap: openNewOrder,
      })}
    </div>`;
}

/**
 * The tabs stand in the order of the keys in TABS, so an entry added there also appears here.
 */
const TAB_NAMES = Object.keys(TABS) as BoardTab[];

function tabButton(tab: BoardTab, isChosen: boolean): TemplateResult {
  // The state is written out as "false" too, since a button without aria-pressed is not announced
  // as one that can be switched on.
  return html`<button
    type="button"
    class="header-tab"
    title=${TABS[tab].title}
    aria-pressed=${isChosen ? "true" : "false"}
    @click=${() => chooseTab(tab)}
  >${TABS[tab].label}</button>`;
}
