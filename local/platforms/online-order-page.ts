import { SHOP_BODY, SHOP_SCRIPT, SHOP_STYLE } from "./shop";

/** What a guest on the sofa opens. */
export const ONLINE_ORDER_PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Order online</title>
<link rel="icon" href="/favicon.svg">
<style>
${SHOP_STYLE}
header p { font-size: 21px; }
.guest { display: grid; gap: 8px; margin: 12px 0; }
#pay { margin-bottom: 12px; }
.guest input { width: 100%; min-height: 48px; padding: 0 12px; border: 1px solid var(--line); border-radius: 10px; }
</style>
<header><h1>Order online</h1><p id="state" role="status">Opening the menu…</p></header>
${SHOP_BODY}
<script>
${SHOP_SCRIPT}
const order = document.getElementById("order");
order.insertAdjacentHTML("beforebegin", '<div class="guest"><input id="name" autocomplete="name" placeholder="Your name" aria-label="Your name"><input id="phone" type="tel" autocomplete="tel" placeholder="Phone, if we may call" aria-label="Phone"></div><p id="pay"></p>');
// an order whose answer got lost is sent again under its key, so that nobody cooks it twice
let sent = {};
async function sendOrder(lines) {
  const cents = lines.reduce((sum, line) => sum + priceOf(line), 0);
  const order = { lines, cents, name: document.getElementById("name").value, phone: document.getElementById("phone").value };
  const text = JSON.stringify(order);
  if (sent.text !== text) sent = { text, key: Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, "0")).join("") };
  const response = await fetch("/online-order/order" + location.search, { method: "POST", body: JSON.stringify({ ...order, key: sent.key }) });
  const answer = await response.json();
  sent = {};
  const gone = answer.error ? await readAgain(lines) : [];
  if (gone.length > 0) answer.error = "Not to be had any more, and taken off your order: " + gone.join(", ") + "." + (lines.length > 0 ? " Order again to have the rest." : "");
  return answer;
}

const readMenu = () => fetch("/online-order/menu" + location.search).then((response) => response.json());

function showMenu(menu) {
  openShop(menu);
  main.innerHTML = menuPart(menu);
}

// the next try is for what there is now, at its prices. Answers what of the order is gone
async function readAgain(lines) {
  const { menu } = await readMenu().catch(() => ({}));
  if (!menu) return [];
  const offered = new Set([...menu.categories.flatMap(({ entities }) => entities), ...menu.modifier_groups.flatMap((group) => group.modifier_options)].map(({ id }) => id));
  const idsOf = ({ id, options }) => [id, ...Object.values(options).flatMap(Object.keys)];
  const gone = lines.filter((line) => !idsOf(line).every((id) => offered.has(id)));
  const names = gone.map(({ id }) => said(shop.items.get(id)));
  for (const line of gone) lines.splice(lines.indexOf(line), 1);
  showMenu(menu);
  return names;
}

async function start() {
  const state = document.getElementById("state");
  const answer = await readMenu().catch(() => ({ error: "The restaurant cannot be reached. Try again in a moment." }));
  if (answer.error) { state.textContent = answer.error; state.className = "bad"; return; }
  const { name, isOpen, says, menu, paymentLink, fees } = answer;
  if (name) { document.querySelector("h1").textContent = name; document.title = name + ": order online"; }
  state.textContent = isOpen ? says : says + (menu ? ". You can read the menu; orders are taken when we are open." : ".");
  state.className = isOpen ? "good" : "bad";
  if (!menu) return;
  showMenu(menu);
  aside.hidden = !isOpen;
  const pay = document.getElementById("pay");
  pay.textContent = "You pay when you fetch it. ";
  if (/^https?:\\/\\//i.test(paymentLink)) {
    pay.textContent = "You pay when you fetch it, or ";
    pay.append(Object.assign(document.createElement("a"), { href: paymentLink, textContent: "by card now" }), ". ");
  }
  pay.append(fees);
  drawOrder();
}
start();
</script>
</html>`;
