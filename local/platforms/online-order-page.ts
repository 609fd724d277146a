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
#state { font-size: 21px; }
#last:not(:empty) { margin-top: 8px; }
.guest { display: grid; gap: 8px; margin: 12px 0; }
#pay { margin-bottom: 12px; }
.guest input { width: 100%; }
</style>
<header><h1>Order online</h1><p id="state" role="status">Opening the menu…</p><p id="last"></p></header>
${SHOP_BODY}
<script>
${SHOP_SCRIPT}
const order = document.getElementById("order");
order.insertAdjacentHTML("beforebegin", '<div class="guest"><input id="name" autocomplete="name" placeholder="Your name" aria-label="Your name"><input id="phone" type="tel" autocomplete="tel" placeholder="Phone, if we may call" aria-label="Phone"></div><p id="pay"></p>');

// a page that is opened anew has no order any more, and its guest would make it again
const lastAnswer = "last-answer " + new URLSearchParams(location.search).get("branch");
const isOfThisMeal = ({ at }) => Math.abs(Date.now() - at) < 6 * 60 * 60_000;
function showLast() {
  const { at = 0, text } = recall(lastAnswer) ?? {};
  const time = new Date(at).toLocaleTimeString("en-US", { hour: "numeric", minute: "2-digit" });
  document.getElementById("last").textContent = isOfThisMeal({ at }) ? time + ": " + text : "";
}

// the restaurant may have cancelled it since, and of an order whose answer got lost nobody has told him
async function askForLast() {
  const last = recall(lastAnswer);
  const orders = [...unanswered.slice().reverse(), ...(last ? [last] : [])].filter((each) => each.key && isOfThisMeal(each));
  if (orders.length === 0) return;
  const [key, ...before] = orders.map((each) => each.key);
  const answer = await post("/online-order/order" + location.search, { key, before }).catch(() => ({}));
  const isCancelled = /has cancelled/.test(answer.error);
  // he may have ordered again meanwhile, and read of that
  if ((!answer.number && !isCancelled) || recall(lastAnswer)?.at !== last?.at) return;
  const { at, more } = orders.find((each) => each.key === answer.key) ?? orders[0];
  keep(lastAnswer, { at, key: answer.key ?? key, more, text: answer.error ?? arrived({ ...answer, more }) });
  showLast();
}

// phones keep a page for days
function lookAtLast() {
  showLast();
  if (!document.hidden) askForLast();
}
lookAtLast();
document.addEventListener("visibilitychange", lookAtLast);

async function sendOrder() {
  const cents = lines.reduce((sum, line) => sum + priceOf(line), 0);
  const answer = await send("/online-order/order" + location.search, { lines, cents, name: document.getElementById("name").value, phone: document.getElementById("phone").value });
  if (!answer.error) {
    keep(lastAnswer, { at: Date.now(), key: answer.key, more: answer.more, text: arrived(answer) });
    showLast();
    return answer;
  }
  const gone = await readAgain();
  const next = lines.some(({ id, options }) => wrongIn(shop.items.get(id), options)) ? " Tap what is marked to choose again." : lines.length > 0 ? " Order again to have the rest." : "";
  if (gone.length > 0) answer.error = "Not to be had any more, and taken off your order: " + gone.join(", ") + "." + next;
  return answer;
}

// older phones know no such limit, and order all the same
const readMenu = () => fetch("/online-order/menu" + location.search, { signal: AbortSignal.timeout?.(20_000) }).then((response) => response.json());

let shown;
function showMenu(menu) {
  openShop(menu);
  const part = menuPart(menu);
  if (part !== shown) main.innerHTML = shown = part;
}

const showPay = (fees) => {
  document.getElementById("pay").textContent = "You pay when you fetch it. " + fees;
};

// phones keep a page for days: whoever was refused after closing time reads there when it is open again. What he has chosen stays
let nextLook;
async function lookWhetherOpen() {
  const answer = await readMenu().catch(() => ({}));
  if (answer.says) showState(answer);
  clearTimeout(nextLook);
  const refusal = document.getElementById("said");
  if (!answer.isOpen) nextLook = setTimeout(lookWhetherOpen, 60_000);
  else if (/takes no orders now/.test(refusal.textContent)) refusal.textContent = "";
  return answer;
}

// the next try is for what there is now, at its prices. Answers what of the order is gone: a dish, or only a choice of it
async function readAgain() {
  const { menu, fees } = await lookWhetherOpen();
  if (!menu) return [];
  showPay(fees);
  const { items } = shop;
  showMenu(menu);
  const dishes = new Set(menu.categories.flatMap(({ entities }) => entities).map(({ id }) => id));
  const gone = lines.flatMap(({ id, options }) => {
    const dish = said(items.get(id));
    if (!dishes.has(id)) return dish;
    return Object.entries(options).flatMap(([group, counts]) => {
      const left = new Set(shop.groups.get(group)?.modifier_options.map((option) => option.id));
      return Object.keys(counts).filter((option) => !left.has(option)).map((option) => {
        delete counts[option];
        return said(items.get(option)) + " (" + dish + ")";
      });
    });
  });
  lines = lines.filter(({ id }) => dishes.has(id));
  return gone;
}

const state = document.getElementById("state");
function showState({ isOpen, says, menu }) {
  state.textContent = isOpen ? says : says + (menu ? ". You can read the menu; orders are taken when we are open." : ".");
  state.className = isOpen ? "good" : "bad";
}

async function start() {
  const lookAgain = () => setTimeout(start, 60_000);
  const answer = await readMenu().catch(() => {
    lookAgain();
    return { error: "The restaurant cannot be reached. Try again in a moment." };
  });
  if (answer.error) { state.textContent = answer.error; state.className = "bad"; return; }
  const { name, isOpen, menu, fees } = answer;
  // whoever reads the menu until then can order without loading the page anew
  if (!isOpen) lookAgain();
  if (name) { document.querySelector("h1").textContent = name; document.title = name + ": order online"; }
  showState(answer);
  if (!menu) return;
  showMenu(menu);
  aside.hidden = !isOpen;
  showPay(fees);
  drawOrder();
}
start();
</script>
</html>`;
