/*
 * Signs the screen in, starts the kitchen and draws what it reports. startKitchen hands over its
 * state at each look; that is kept in `shown`, and a redraw turns it into cards with lit-html. The
 * print buttons are no part of the templates: they are put into the finished cards after each
 * render, where the order or the printers have changed. Printing what counters send begins last,
 * as it needs the device id that only a started kitchen has.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import { messageOf, textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { endDeadDatabase } from "../../services/counter/notices/dead-database";
import { getRestaurantContext } from "../../services/identity/context";
import { injectFocusPrintBar } from "../../services/kitchen-print/focus-bar";
import { startKitchenPanelPrintJobs } from "../../services/kitchen-print/jobs/for-kitchen";
import { getKitchenPrinters, setUiEnabled } from "../../services/kitchen-print/printers";
import { helpOf, isDone } from "../../services/kitchen-print/rules/job";
import { PROFILE_PREFIX } from "../../services/kitchen-print/rules/printers";
import { installKitchenPrint } from "../../services/kitchen-print/window";
import { linesOf } from "../../services/orders/rules/items/line";
import { lineTexts } from "../../services/orders/rules/items/line-texts";
import { getDisplayNumber } from "../../services/orders/rules/numbers";
import { getOrderScheduledMs, type OrderRow, orderIdOf } from "../../services/orders/rules/order-row";
import { stateOf } from "../../services/orders/rules/state";
import { subscribeBranchSettingsFromCloud } from "../../services/printing/branch-settings";
import { startPrinting } from "../../services/printing/thermal-printer";
import { startSignIn } from "../../services/sign-in/sign-in";
import { badge } from "../../ui/content/badge";
import { button } from "../../ui/controls/button";
import { createDrawing } from "../../ui/drawing";
import "../../ui/look";
import { showToast } from "../../ui/overlays/toast";
import { type Kitchen, startKitchen } from "./kitchen";
import { openPrinterSetup } from "./printer-setup";
import "./main.css";

/**
 * Stands in for the app on the kitchen's own screens, which is a program of its own: it shows what is ordered, has the
 * counters print a ticket for each station, and prints what counters send.
 */

const root = document.createElement("div");
root.className = "kitchen";
document.body.append(root);

/**
 * Empty until the first report, and until then nothing is drawn. Afterwards it is the very object
 * that startKitchen goes on changing, so a redraw shows its state of that moment.
 */
let shown: Kitchen | undefined;
const { onDraw, redraw } = createDrawing();
onDraw(() => shown && draw(shown));

/** By card, for which order and which printers it has its buttons. */
const buttonsOf = new WeakMap<Element, [OrderRow, readonly object[]]>();

// a tablet that has slept can have lost its copy of the data: it would show no order any more, and ask for no ticket
endDeadDatabase();
startSignIn({
  element: root,
  login: { title: "Kitchen", subtitle: "Stand-in for the kitchen's own app", footer: "Corvanta" },
  device: "none",
  takesOrders: true,
  async onSignedIn({ branch }) {
    startPrinting();
    installKitchenPrint();
    subscribeBranchSettingsFromCloud(branch);
    // here is no other place to switch it on
    setUiEnabled(true);
    window._notifyKitchenPrintFailure = (message) => showToast(message, "error", { ttlMs: -1 });
    // Does not come back before a start has worked. Until then the page shows the reason and takes
    // no print jobs.
    const kitchen = await openKitchen(branch);
    startKitchenPanelPrintJobs(kitchen.deviceId, {
      failed: (job) => showToast(helpOf(job) || textOf(job.error), "error", { ttlMs: -1 }),
    });
  },
});

/** Tries until it works: nobody in a kitchen reloads a page. */
async function openKitchen(branch: string): Promise<Kitchen> {
  for (;;) {
    try {
      // The `await` is needed: without it a failed start would leave this function as a rejected
      // promise, past the catch, and nobody would try again.
      return await startKitchen(branch, (latest) => {
        shown = latest;
        redraw();
      });
    } catch (error) {
      const sentence = `The kitchen has not started and gets no tickets. It keeps trying. ${messageOf(error)}`;
      // Goes into the same root as the cards, so the first drawing after a start that worked
      // replaces it.
      render(html`<header><p class="kitchen-trouble" role="alert">${sentence}</p></header>`, root);
    }
    // What startKitchen waits for comes before it follows anything, so a try that fails there
    // leaves no listener behind for the next one.
    await delay(5 * SECOND);
  }
}

function draw({ orders, jobs, deviceName, trouble }: Kitchen): void {
  const open = (orders ?? []).filter((order) => stateOf(order) === "open");
  // Each open order gets a list, even an empty one. The cards below rely on that, and a ticket of
  // any other order finds no list and is dropped.
  const ticketsOf = new Map<string, Kitchen["jobs"][number][]>(open.map((order) => [orderIdOf(order), []]));
  for (const job of jobs) ticketsOf.get(job.orderId)?.push(job);
  // `repeat` goes by the order's id, so a card's element stays with its order when others come or
  // go, and `buttonsOf` can go by element. `guard` compares the order and its tickets by identity:
  // a card is built anew only when one of them is another object or their number changes. A change
  // made inside the same object would not show.
  render(
    html`<header>
        <h1>Kitchen · ${getRestaurantContext().branch}</h1>
        <p>
          This page stands in for the kitchen's own app. It works as "${deviceName}": the counters print a ticket for each
          station, and this page prints what they send.
        </p>
        ${button({ label: "Printer setup", sign: "printer", onTap: openPrinterSetup })}
        ${trouble ? html`<p class="kitchen-trouble" role="alert">${trouble}</p>` : nothing}
      </header>
      <main>
        ${open.length === 0 ? html`<p>${orders ? "Nothing has been ordered today." : "Loading orders…"}</p>` : nothing}
        ${repeat(open, orderIdOf, (order) => {
          const tickets = ticketsOf.get(orderIdOf(order))!;
          return guard([order, ...tickets], () => cardOf(order, tickets));
        })}
      </main>`,
    root,
  );
  // Has to follow the render, which creates the cards that are searched here.
  const printers = getKitchenPrinters();
  const byId = new Map<string, OrderRow>(open.map((order) => [orderIdOf(order), order]));
  for (const card of root.querySelectorAll<HTMLElement>("[data-order]")) {
    const order = byId.get(card.dataset.order!)!;
    const [before, printersBefore] = buttonsOf.get(card) ?? [];
    // Both are compared by identity. A new card has no entry, so `before` is undefined and it gets
    // its buttons; a redraw for another order's sake leaves them as they are.
    if (order === before && printers === printersBefore) continue;
    buttonsOf.set(card, [order, printers]);
    injectFocusPrintBar(card, order);
  }
}

/**
 * In the device's time zone, with the day, as an order may be due on another one: half past six in
 * the evening of March 5 becomes "Mar 5, 6:30 PM".
 */
const dueText = (time: number) =>
  new Date(time).toLocaleString("en-US", {
    month: "short",
    day: "numeric",
    hour: "numeric",
    minute: "2-digit",
  });

function cardOf(order: OrderRow, tickets: Kitchen["jobs"]): TemplateResult {
  // its ticket comes when it is time to cook: until then nobody is to begin
  const dueAt = getOrderScheduledMs(order);
  // A due time of 0 means none and shows no line. The first text of an order line is its name, and
  // the others go below it; a line without a name is left out. A ticket is asked for `isDone`
  // before its status, so one that counts as done shows that whatever its status says. One that
  // waits reads "Kitchen: pending", and an error's own text takes the place of the status. The
  // last div stays empty in the template.
  return html`<div data-order=${orderIdOf(order)}><article class="order-card">
    <h2>#${getDisplayNumber(order)}</h2>
    ${dueAt > 0 ? html`<p>Due: <b>${dueText(dueAt)}</b></p>` : nothing}
    <ul>
      ${linesOf(order).map((line) => {
        const [name, ...below] = lineTexts(line, { on: "kitchen" });
        if (!name) return nothing;
        return html`<li>
          <b>${line.quantity} ${name.text}</b>${below.map(({ text }) => html`<span>${text}</span>`)}
        </li>`;
      })}
    </ul>
    <p class="kitchen-tickets">
      ${tickets.map((job) => {
        const station = stationOf(job.profileId);
        if (isDone(job)) return badge("paid", `${station}: done`);
        return badge(job.status === "error" ? "unpaid" : "info", `${station}: ${job.error ?? job.status}`);
      })}
    </p>
    <div class="order-action-buttons"></div>
  </article></div>`;
}

/**
 * A ticket can outlive its printer. If no present one has the profile, the prefix tells that it
 * was a kitchen printer's, and any other profile is shown by its id.
 */
const stationOf = (profileId: string) =>
  getKitchenPrinters().find((printer) => printer.profileId === profileId)?.name ??
  (profileId.startsWith(PROFILE_PREFIX) ? "former printer" : profileId);
