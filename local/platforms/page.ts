import { SHOP_BODY, SHOP_SCRIPT, SHOP_STYLE } from "./shop";

/** Delivery platforms as guests see them. */
export const PLATFORMS_PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>What guests see elsewhere</title>
<link rel="icon" href="/favicon.svg">
<style>
${SHOP_STYLE}</style>
<header><h1>What guests see elsewhere</h1><nav aria-label="Stores"></nav></header>
${SHOP_BODY}
<script>
${SHOP_SCRIPT}let storeId;
const sendOrder = (lines) => send("/platforms/order", { storeId, lines });

async function start() {
  const { stores, links, hosts, orderOut, kiosks } = await (await fetch("/platforms/list")).json();
  const asked = new URLSearchParams(location.search).get("store");
  const chosen = stores.find(({ storeId }) => storeId === asked) ?? stores[0];
  nav.innerHTML = stores.map(({ storeId, branch }) =>
    '<button data-store="' + escaped(storeId) + '"' + (storeId === chosen.storeId ? " aria-current=true" : "") + ">" + escaped(storeId) + ' <span class="quiet">' + escaped(branch) + "</span></button>").join("");
  const list = (title, none, entries) => "<section><h2>" + title + "</h2>" + (entries.length ? "<ul><li>" + entries.join("</li><li>") + "</li></ul>" : "<p>" + none + "</p>") + "</section>";
  const others = kioskPart(kiosks) + '<div class="others">' +
    list("Online ordering", "No menu has a link yet.", links.map(({ branch, viewId }) => "The menu " + escaped(viewId) + " of " + escaped(branch) + " has a link")) +
    list("Domains", "No domain leads to a menu yet.", hosts.map(({ host, branch, viewId }) => escaped(host) + " leads to the menu " + escaped(viewId) + " of " + escaped(branch))) +
    list("OrderOut", "No restaurant has linked its account yet.", orderOut.flatMap(({ branch, menus }) => menus.map(({ name, count, known }) => escaped(branch) + ", " + escaped(name) + ": " + known + " of " + count + " dishes know ours"))) + "</div>";
  if (!chosen) { main.innerHTML = "<h2>Delivery</h2><p>No restaurant sells at a delivery platform yet. As soon as one uploads its menu, guests see it here.</p>" + others; return; }
  const { store, menu } = await (await fetch("/platforms/menu?store=" + encodeURIComponent(chosen.storeId))).json();
  storeId = store.storeId;
  if (menu) openShop(menu);
  aside.hidden = !menu;
  const holidays = Object.entries(store.holidayHours).sort().map(([date, { open_time_periods: [{ start_time, end_time }] }]) =>
    escaped(date) + ": " + (start_time === end_time ? "closed" : escaped(start_time) + " to " + escaped(end_time)));
  main.innerHTML = (holidays.length ? "<h2>Holidays</h2><p>" + holidays.join("<br>") + "</p>" : "") +
    (menu ? menuPart(menu) : "<h2>Menu</h2><p>This store has no menu yet.</p>") + others;
  if (menu) drawOrder();
}

// what a guest at a kiosk meets; its log tells the restaurant
const HAPPENS = { succeeded: "Guest pays by card", failed: "Card is declined", auto_cash: "Reader hangs, order goes on as cash", switched_to_cash: "Reader hangs, guest picks cash", home: "Reader hangs, guest leaves", retry: "Reader is busy, guest tries again", broken_off: "Kiosk loses its power", reader_test: "Reader test, all well", bad_reader_test: "Reader test, broken off" };
const kioskPart = (kiosks) => kiosks.length === 0 ? "" : '<section><h2>Kiosks</h2><select id="kiosk" aria-label="Kiosk">' +
  kiosks.map(({ branch, id, name, takesCash }) => '<option value="' + escaped(JSON.stringify({ branch, id })) + '">' + escaped(name) + ", " + escaped(branch) + (takesCash ? " (takes cash)" : "") + "</option>").join("") +
  '</select><nav aria-label="What happens there">' + Object.entries(HAPPENS).map(([event, text]) => '<button data-event="' + event + '">' + text + "</button>").join("") + '</nav><p id="kiosk-said" role="status"></p></section>';

document.addEventListener("click", async ({ target }) => {
  const { store, event } = target.closest("button")?.dataset ?? {};
  if (store !== undefined) location.search = "?store=" + encodeURIComponent(store);
  if (event === undefined) return;
  const body = JSON.stringify({ ...JSON.parse(document.getElementById("kiosk").value), event });
  const answer = await fetch("/platforms/kiosk", { method: "POST", body }).then((response) => response.json()).catch(() => ({ error: "The kiosk does not answer." }));
  document.getElementById("kiosk-said").textContent = answer.error ?? answer.said;
});
start();
</script>
</html>`;
