/** How a guest reads a menu and orders from it, whoever shows it: parts of a page. */

/** Where the typeface of the screens is served, as phones have none like it. */
export const TYPEFACE = "/online-order/typeface";

/**
 * The script and markup rely on several of these rules. #to-order stays hidden unless the window
 * is at most 900px wide and the link has neither the hidden attribute nor the class "there";
 * without that :not(), display: flex would override hidden. The two media queries meet at 900 and
 * 901px, so change them together. The header's 752px is half of .page's 1560px less its two
 * paddings of 28px: in a window 2000px wide both start at 248px. A dish's image undoes its card's
 * padding of 14px and 16px by negative margins and 32px more width, so those numbers belong
 * together too.
 */
export const SHOP_STYLE = `@font-face { font-family: "Inter Variable"; font-weight: 100 900; font-display: swap; src: url("${TYPEFACE}") format("woff2"); }
:root { --ground: #f2f4f7; --surface: #fff; --plate: #fbf1e2; --line: #dde2e9; --line-strong: #838d9c; --ink: #151b26; --quiet: #505b6c; --blue: #1f5ae0; --blue-soft: #e7eefe; --red: #961b13; --green: #12753c; --green-ink: #0b5429; }
* { box-sizing: border-box; margin: 0; }
body { min-height: 100vh; background: var(--ground); color: var(--ink); font: 400 17px/1.4 "Inter Variable", Inter, system-ui, sans-serif; }
button, input, select { font: inherit; color: inherit; }
input, select { min-height: 52px; padding: 0 16px; border: 1px solid var(--line-strong); border-radius: 10px; background: var(--surface); }
input::placeholder { color: var(--quiet); opacity: 1; }
button { min-height: 48px; padding: 0 18px; border: 1px solid var(--line-strong); border-radius: 10px; background: var(--surface); font-weight: 600; cursor: pointer; }
button.main { width: 100%; min-height: 64px; border-color: transparent; background: var(--blue); color: #fff; font-size: 21px; }
button:disabled { border-color: transparent; background: #e8ebf0; color: var(--quiet); cursor: default; }
:focus-visible { outline: 3px solid var(--blue); outline-offset: 2px; }
header { padding: 20px max(28px, 50% - 752px); background: var(--surface); border-bottom: 1px solid var(--line); }
h1 { font-size: 28px; letter-spacing: -0.01em; }
h2 { margin: 28px 0 12px; font-size: 21px; }
h3 { font-size: 21px; }
p, .quiet { color: var(--quiet); }
nav { display: flex; flex-wrap: wrap; gap: 8px; margin-top: 12px; }
nav [aria-current] { border-color: var(--ink); background: var(--ink); color: #fff; }
nav [aria-current] .quiet { color: inherit; }
.page { display: grid; grid-template-columns: minmax(0, 1fr) 380px; gap: 28px; max-width: 1560px; margin: 0 auto; padding: 4px 28px 48px; }
.dishes { display: grid; grid-template-columns: repeat(auto-fill, minmax(270px, 1fr)); gap: 12px; }
.dish { display: grid; grid-template-columns: 1fr auto; gap: 4px 12px; align-items: start; min-height: 76px; padding: 14px 16px; border-color: var(--line); border-radius: 18px; font-weight: 400; text-align: left; overflow: hidden; }
.dish img { grid-column: 1 / -1; width: calc(100% + 32px); height: 138px; margin: -14px -16px 4px; padding: 14px; background: linear-gradient(var(--plate), var(--surface)); object-fit: contain; }
.dish b { overflow-wrap: anywhere; }
.dish small { grid-column: 1 / -1; color: var(--quiet); }
.line, [data-remove] { padding: 0; border: 0; background: none; font-weight: 400; text-align: left; }
[data-remove] { width: 48px; margin: -12px -14px -12px 0; color: var(--quiet); text-align: center; }
.money { text-align: right; font-variant-numeric: tabular-nums; }
aside { position: sticky; top: 20px; align-self: start; margin-top: 28px; padding: 20px; border: 1px solid var(--line); border-radius: 18px; background: var(--surface); }
aside li { display: grid; grid-template-columns: 1fr auto auto; gap: 10px; align-items: start; padding: 12px 0; border-bottom: 1px solid var(--line); }
ul { padding: 0; list-style: none; }
.sum { display: flex; justify-content: space-between; margin: 16px 0; font-size: 28px; font-weight: 750; }
dialog { width: min(620px, 94vw); max-height: 88vh; margin: auto; padding: 24px 24px 0; border: 0; border-radius: 18px; color: inherit; }
dialog::backdrop { background: rgb(21 27 38 / 52%); }
dialog h2 { margin: 0; font-size: 28px; }
#said { margin-top: 12px; }
fieldset { margin: 18px 0; border: 0; padding: 0; }
legend { padding: 0; font-weight: 650; }
.option { display: grid; grid-template-columns: 1fr auto auto; gap: 16px; align-items: center; min-height: 52px; border-bottom: 1px solid var(--line); cursor: pointer; }
.option:has(:checked) { color: var(--green-ink); font-weight: 600; }
.option input { width: 76px; min-height: 44px; padding: 0; text-align: center; }
.option input[type=checkbox] { position: relative; width: 28px; height: 28px; min-height: 0; border: 2px solid var(--line-strong); border-radius: 8px; appearance: none; }
.option input.one { border-radius: 50%; }
.option input:checked { border-color: var(--green); background: var(--green); }
.option input:checked::after { position: absolute; inset: 2px 7px 6px; border: solid #fff; border-width: 0 3px 3px 0; rotate: 45deg; content: ""; }
.end { position: sticky; bottom: 0; margin: 0 -24px; padding: 12px 24px 20px; border-top: 1px solid var(--line); background: var(--surface); }
.end p:not(:empty) { padding-bottom: 12px; }
.acts { display: flex; gap: 12px; }
.acts button { min-height: 64px; font-size: 21px; }
.bad { color: var(--red); }
.good { color: var(--green-ink); font-weight: 650; }
.others { display: grid; grid-template-columns: repeat(auto-fit, minmax(300px, 1fr)); gap: 0 28px; }
#to-order { display: none; }
/* what stands above and below the list has room beside it in the window. Its sides reach as far as the finger does on "Remove" */
@media (min-width: 901px) {
  aside ul { max-height: max(120px, 100vh - 550px); margin: 0 -14px -1px; padding: 0 14px 1px; overflow: hidden auto; }
}
@media (max-width: 900px) {
  .page { grid-template-columns: minmax(0, 1fr); }
  aside { position: static; }
  #to-order:not([hidden], .there) { position: sticky; bottom: 12px; display: flex; justify-content: space-between; align-items: center; min-height: 60px; margin: 0 28px 12px; padding: 0 18px; border-radius: 10px; background: var(--blue); color: #fff; font-weight: 650; text-decoration: none; }
}
`;

/** The place for the menu, and the order beside it. */
export const SHOP_BODY = `<div class="page"><main></main><aside id="your-order" hidden><h3>Your order</h3><ul></ul><div class="sum"><span>Food</span><span class="money" id="sum"></span></div><button class="main" id="order">Place order</button><p id="said" role="status"></p></aside></div>
<a id="to-order" href="#your-order" hidden></a>
<dialog></dialog>`;

/**
 * Runs in the browser. As it stands in a template string, its backslashes are doubled, and a bare
 * backtick would end it. A page calls openShop(menu) before drawing, since dishes, dialog and
 * prices are looked up in shop, and defines sendOrder(lines), which returns a promise. A line's
 * options map group id to option id to count. A dish of 0 cents with sizes at 900 and 1200, one of
 * them required, shows "from $9.00". If Tea went unanswered and Tea with Soup then gets the answer
 * for Tea's key, send() returns Soup as left, and it stays in the order.
 */
export const SHOP_SCRIPT = `const [nav, main, aside, dialog] = ["nav", "main", "aside", "dialog"].map((name) => document.querySelector(name));
const money = (cents) => "$" + (cents / 100).toFixed(2);
const escaped = (value) => String(value ?? "").replace(/[&<>"']/g, (sign) => "&#" + sign.charCodeAt(0) + ";");
const said = ({ title }) => title.translations.en_us;
let shop;
let lines = [];

function openShop(menu) {
  shop = { items: new Map(menu.items.map((item) => [item.id, item])), groups: new Map(menu.modifier_groups.map((group) => [group.id, group])), usual: new Set(menu.usual) };
}

const menuPart = (menu) => menu.categories.map((category) => "<h2>" + escaped(said(category)) + '</h2><div class="dishes">' + category.entities.map(({ id }) => dishCard(shop.items.get(id))).join("") + "</div>").join("");

// a dish whose price is in its sizes is not free
function priceFrom({ price_info, modifier_group_ids }) {
  const least = (modifier_group_ids?.ids ?? []).flatMap((id) => {
    const { modifier_options, quantity_info } = shop.groups.get(id);
    const prices = modifier_options.map((option) => shop.items.get(option.id).price_info.price).sort((one, other) => one - other);
    return prices.slice(0, quantity_info.quantity.min_permitted ?? 0);
  }).reduce((sum, price) => sum + price, 0);
  return (least > 0 ? "from " : "") + money(price_info.price + least);
}

// a photo's address is the one at which staff uploaded it; guests have it where they have this page. For one in the restaurant's
// network a phone would first ask whether this page may look for devices
const photoAt = (address) => address.replace(/^http:[/][/][^/]+(?=[/]v0[/]b[/])/, "");

const dishCard = (item) => '<button class="dish" data-dish="' + escaped(item.id) + '">' +
  (item.image_url ? '<img alt="" loading="lazy" src="' + escaped(photoAt(item.image_url)) + '">' : "") + "<b>" + escaped(said(item)) + '</b><span class="money">' + priceFrom(item) + "</span>" +
  (item.description ? "<small>" + escaped(item.description.translations.en_us) + "</small>" : "") + "</button>";

const groupsOf = ({ modifier_group_ids }) => (modifier_group_ids?.ids ?? []).map((id) => shop.groups.get(id)).filter((group) => group.modifier_options.length > 0);
const rule = ({ min_permitted: least = 0, max_permitted: most }) => least === most ? "Choose " + least : least > 0 ? "Choose " + least + " to " + most : "Up to " + most;

// platforms want a title for each group; one that nobody has given says nothing to guests
const titleOf = (group) => /^cuztization\\s*\\d*$/i.test(said(group)) ? "" : said(group);

// what a guest has still to choose, or has too much of
function wrongIn(item, options) {
  const wrong = groupsOf(item).find(({ id, quantity_info: { quantity } }) => {
    const counts = Object.values(options[id] ?? {});
    const sum = counts.reduce((all, count) => all + count, 0);
    return sum < quantity.min_permitted || sum > quantity.max_permitted || counts.length < (quantity.min_permitted_unique ?? 0) || counts.length > (quantity.max_permitted_unique ?? Infinity);
  });
  if (!wrong) return "";
  const what = rule(wrong.quantity_info.quantity);
  return (titleOf(wrong) ? titleOf(wrong) + ": " + what.toLowerCase() : what) + ".";
}

// who leaves everything as it is gets the dish as at the till
const usualOf = (groups) => Object.fromEntries(groups.map(({ id, modifier_options, quantity_info }) => {
  const usual = modifier_options.filter((option) => shop.usual.has(option.id)).slice(0, quantity_info.quantity.max_permitted);
  return [id, Object.fromEntries(usual.map((option) => [option.id, 1]))];
}));

// a new one, or a line of the order that is to be changed
function openDish(item, line) {
  const groups = groupsOf(item);
  const chosen = line?.options ?? usualOf(groups);
  dialog.innerHTML = "<form><h2>" + escaped(said(item)) + "</h2>" + groups.map((group) =>
    "<fieldset><legend>" + escaped(titleOf(group)) + "</legend><p>" + escaped(rule(group.quantity_info.quantity)) + "</p>" + group.modifier_options.map(({ id }) => {
      const option = shop.items.get(id);
      const most = option.quantity_info.overrides[0].quantity.max_permitted;
      const count = chosen[group.id]?.[id] ?? 0;
      const field = 'data-group="' + escaped(group.id) + '" name="' + escaped(id) + '"';
      return '<label class="option"><span>' + escaped(said(option)) + '</span><span class="money">' + (option.price_info.price ? "+" + money(option.price_info.price) : "") + "</span>" +
        (most > 1 ? '<input type="number" min="0" value="' + count + '" max="' + escaped(most) + '" ' + field + ">" : '<input type="checkbox" ' + (group.quantity_info.quantity.max_permitted === 1 ? 'class="one" ' : "") + field + (count > 0 ? " checked>" : ">")) + "</label>";
    }).join("") + "</fieldset>").join("") +
    '<div class="end"><p class="bad" role="alert"></p><div class="acts"><button type="button" data-close>Cancel</button>' + (aside.hidden ? "" : '<button class="main">' + (line ? "Change" : "Add") + "</button>") + "</div></div></form>";
  dialog.showModal();
  // where one is chosen, another takes its place
  dialog.querySelector("form").onchange = ({ target }) => {
    const group = shop.groups.get(target.dataset.group);
    if (!target.checked || group.quantity_info.quantity.max_permitted > 1) return;
    for (const other of dialog.querySelectorAll("input")) if (other.dataset.group === group.id && other !== target) other.checked = false;
  };
  dialog.querySelector("form").onsubmit = (event) => {
    event.preventDefault();
    const options = {};
    for (const { dataset, name, type, checked, value } of dialog.querySelectorAll("input")) {
      const count = type === "checkbox" ? Number(checked) : Number(value);
      if (count > 0) (options[dataset.group] ??= {})[name] = count;
    }
    const wrong = wrongIn(item, options);
    if (wrong) { dialog.querySelector("[role=alert]").textContent = wrong; return; }
    const next = { id: item.id, quantity: 1, options };
    lines = line ? lines.map((each) => each === line ? next : each) : [...lines, next];
    dialog.close();
    document.getElementById("said").textContent = "";
    drawOrder();
    // a long list shows what was just added
    const list = aside.querySelector("ul");
    if (!line) list.scrollTop = list.scrollHeight;
  };
}

const chosenOf = ({ options }) => Object.entries(options).flatMap(([group, chosen]) => Object.entries(chosen).map(([id, count]) => ({ group: shop.groups.get(group), item: shop.items.get(id), count })));
// "Regular" alone does not say of what
const saidChoice = ({ group, item }) => group.external_data.endsWith("group:optional_with_level") ? said(group) + " (" + said(item) + ")" : said(item);
const priceOf = (line) => chosenOf(line).reduce((sum, { item, count }) => sum + item.price_info.price * count, shop.items.get(line.id).price_info.price);

function drawOrder() {
  const wrong = lines.map(({ id, options }) => wrongIn(shop.items.get(id), options));
  aside.querySelector("ul").innerHTML = lines.map((line, at) => '<li><button class="line" data-change="' + at + '"><b>' + escaped(said(shop.items.get(line.id))) + '</b><br><span class="quiet">' +
    chosenOf(line).map((choice) => escaped(saidChoice(choice)) + (choice.count > 1 ? " x" + choice.count : "")).join(", ") + '</span> <span class="bad">' + escaped(wrong[at]) + '</span></button><span class="money">' + money(priceOf(line)) +
    '</span><button data-remove="' + at + '" aria-label="Remove">✕</button></li>').join("");
  const sum = money(lines.reduce((sum, line) => sum + priceOf(line), 0));
  document.getElementById("sum").textContent = sum;
  // on a phone the order stands below the whole menu
  const way = document.getElementById("to-order");
  way.hidden = lines.length === 0 || aside.hidden;
  way.innerHTML = "<span>Your order (" + lines.length + ')</span><span class="money">' + sum + "</span>";
  document.getElementById("order").disabled = lines.length === 0 || wrong.some(Boolean);
}

// it leads nowhere while the order is in sight
new IntersectionObserver(([order]) => document.getElementById("to-order").classList.toggle("there", order.isIntersecting)).observe(aside);

// some browsers keep nothing
function recall(name) { try { return JSON.parse(localStorage.getItem(name)); } catch {} }
function keep(name, value) { try { localStorage.setItem(name, JSON.stringify(value)); } catch {} }

// an order whose answer got lost may be at the restaurant all the same. Sent again it keeps its key, and one that was changed since
// names those before it, so that nobody cooks both. Whoever tries again may have opened the page anew; an hour later it is another meal
let unanswered = recall("unanswered-orders") ?? [];
function keepUnanswered(orders) {
  unanswered = orders;
  keep("unanswered-orders", orders);
}
async function post(address, body) {
  const response = await fetch(address, { method: "POST", body: JSON.stringify(body), signal: AbortSignal.timeout?.(20_000) });
  return response.json();
}
async function send(address, order) {
  const text = JSON.stringify(order);
  const key = Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, "0")).join("");
  const recent = unanswered.filter(({ at }) => Math.abs(Date.now() - at) < 60 * 60_000);
  const own = recent.find((each) => each.text === text) ?? { text, key, at: Date.now() };
  keepUnanswered([...recent.filter((each) => each !== own), own]);
  const before = unanswered.slice(0, -1).map((each) => each.key);
  const answer = await post(address, { ...order, key: own.key, before });
  const earlier = unanswered.find((each) => each !== own && each.key === answer.key);
  keepUnanswered([]);
  if (!earlier) return answer;
  const missed = JSON.parse(earlier.text).lines.map((line) => JSON.stringify(line));
  const left = order.lines.filter((line) => {
    const at = missed.indexOf(JSON.stringify(line));
    if (at >= 0) missed.splice(at, 1);
    return at < 0;
  });
  const more = left.length > 0 ? " What you have added since is not in it: order that, too." : "";
  return { ...answer, left, more: " It is as you first sent it." + more + (missed.length > 0 ? " For what you took off since, call the restaurant." : "") };
}

const toPay = ({ cents, total, cash, card }) => cash === undefined ? ": " + money(cents) + ", with tax " + money(Math.round(total * 100)) : ". With tax you pay " + money(cash) + (card === cash ? "" : " in cash, " + money(card) + " by card");
const arrived = (answer) => "Order #" + answer.number + " is at the restaurant" + toPay(answer) + "." + (answer.more ?? "");

// one that was uploaded by https is here, too, where its own address cannot be reached. A dish without its picture is still a dish
document.addEventListener("error", ({ target }) => {
  if (target.tagName !== "IMG") return;
  const { origin, pathname, search } = new URL(target.src);
  if (origin !== location.origin && pathname.startsWith("/v0/b/")) target.src = pathname + search;
  else target.remove();
}, true);

// each page says by sendOrder() where an order goes
document.addEventListener("click", async ({ target }) => {
  const button = target.closest("button");
  if (!button) return;
  const { dish, change, remove } = button.dataset;
  if (dish !== undefined) openDish(shop.items.get(dish));
  if (change !== undefined) openDish(shop.items.get(lines[change].id), lines[change]);
  if (remove !== undefined) { lines.splice(Number(remove), 1); drawOrder(); }
  if ("close" in button.dataset) dialog.close();
  if (button.id !== "order") return;
  button.disabled = true;
  // what is added meanwhile would be forgotten, or all be ordered twice
  document.body.inert = true;
  const text = document.getElementById("said");
  text.className = "";
  text.textContent = "Sending your order…";
  const answer = await sendOrder(lines).catch(() => ({ error: "No answer yet. Your order may have arrived: tap again, it is not made twice." }));
  // nobody has read it yet who taps twice: a new price would be agreed to
  setTimeout(() => { document.body.inert = false; }, 600);
  text.className = answer.error ? "bad" : "good";
  text.textContent = answer.error ?? arrived(answer);
  if (!answer.error) lines = answer.left ?? [];
  drawOrder();
  // a dish that is to be chosen again can stand outside the list, and on a phone the text below the window
  aside.querySelector("li:has(.bad:not(:empty))")?.scrollIntoView({ block: "nearest" });
  text.scrollIntoView({ block: "nearest" });
});
`;
