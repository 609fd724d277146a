/** The reader as a guest sees it. The three buttons below the glass are what the card does. */
export const READER_PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Card reader</title>
<link rel="icon" href="/favicon.svg">
<style>
:root {
  --ground: #f2f4f7;
  --surface: #ffffff;
  --surface-quiet: #f0f2f6;
  --line: #dde2e9;
  --line-strong: #838d9c;
  --ink: #151b26;
  --ink-quiet: #505b6c;
  --ink-on-colour: #ffffff;
  --blue: #1f5ae0;
  --blue-strong: #1747b5;
  --blue-soft: #e7eefe;
  --blue-ink: #153f9f;
  --green: #12753c;
  --green-strong: #0d5a2d;
  --green-soft: #dff3e6;
  --green-ink: #0b5429;
  --red: #c6281e;
  --red-soft: #fde8e6;
  --red-ink: #961b13;
  --amber: #f5b72e;
  --amber-soft: #fdf0cd;
  --amber-ink: #6b4700;
  --grey-soft: #e8ebf0;
  --space-1: 4px;
  --space-2: 8px;
  --space-3: 12px;
  --space-4: 16px;
  --space-6: 24px;
  --space-8: 32px;
  --space-12: 48px;
  --font: "Inter Variable", "Inter", system-ui, sans-serif;
  --text-large: 21px;
  --text-title: 28px;
  --text-figure: 52px;
  --target-key: 76px;
  --radius: 10px;
  --radius-large: 18px;
  --radius-full: 999px;
  --shadow-raised: 0 2px 6px rgb(21 27 38 / 8%), 0 12px 32px rgb(21 27 38 / 14%);
  --shade: rgb(21 27 38 / 52%);
}
* { box-sizing: border-box; margin: 0; padding: 0; }
body { display: flex; flex-wrap: wrap; justify-content: center; align-items: flex-start; gap: var(--space-12); min-height: 100vh; padding: var(--space-6); background: var(--ground); color: var(--ink); font: 400 var(--text-large) / 1.3 var(--font); -webkit-font-smoothing: antialiased; }
button { border: 0; border-radius: var(--radius); color: inherit; font: inherit; font-weight: 650; cursor: pointer; }
section { position: relative; width: 284px; }
.reader { position: relative; z-index: 1; height: 556px; padding: var(--space-3); border-radius: 30px; background: var(--ink); }
.glass { display: flex; flex-direction: column; height: 500px; padding: var(--space-4); border-radius: 20px; background: var(--surface); text-align: center; }
.slot { width: 200px; height: 6px; margin: 14px auto 0; border-radius: var(--radius-full); background: var(--line-strong); }
.place { color: var(--ink-quiet); }
.sum { font-size: var(--text-figure); font-weight: 750; font-variant-numeric: tabular-nums; letter-spacing: -0.03em; line-height: 1.2; }
.parts { color: var(--ink-quiet); font-variant-numeric: tabular-nums; }
.tips { display: grid; grid-template-columns: 1fr 1fr; gap: var(--space-2); margin: var(--space-4) 0; }
.tips button { height: 84px; background: var(--surface-quiet); line-height: 1.2; }
.tips span { display: block; color: var(--ink-quiet); font-weight: 500; }
.tips .chosen { background: var(--blue-soft); box-shadow: inset 0 0 0 3px var(--blue); color: var(--blue-ink); }
.tips .chosen span { color: inherit; }
.ask { margin-top: auto; font-weight: 650; }
.plastic { position: absolute; top: 518px; left: 50%; width: 128px; height: 80px; margin-left: -64px; border-radius: 8px; background: linear-gradient(var(--blue-strong) 54px, var(--ink) 54px 66px, var(--blue-strong) 66px); }
.plastic.free { top: 566px; }
.acts { position: absolute; inset: 660px 0 auto; display: grid; grid-template-columns: 1fr 1fr; gap: var(--space-2); }
.acts button { height: 48px; background: var(--surface); box-shadow: inset 0 0 0 1px var(--line-strong); }
.acts .approve { background: var(--green); box-shadow: none; color: var(--ink-on-colour); }
.acts .decline { background: var(--red); box-shadow: none; color: var(--ink-on-colour); }
.acts .pull { grid-column: 1 / -1; }
.acts button:disabled { background: var(--grey-soft); box-shadow: none; color: var(--ink-quiet); }
.mark { width: 96px; height: 96px; margin: var(--space-8) auto var(--space-4); padding: 20px; border-radius: 50%; fill: none; stroke: var(--ink-on-colour); stroke-width: 2.5; stroke-linecap: round; stroke-linejoin: round; }
.title { font-size: var(--text-title); font-weight: 750; }
.food { width: 150px; margin: auto auto 0; }
.good { background: var(--green-soft); color: var(--green-ink); }
.good .mark { background: var(--green); }
.bad { background: var(--red-soft); color: var(--red-ink); }
.bad .mark { background: var(--red); }
.out.glass { background: var(--amber-soft); color: var(--amber-ink); }
.out .mark { background: var(--amber-ink); }
.hint { margin-top: var(--space-2); text-wrap: balance; }
section { height: 780px; }
table { border-spacing: 0; font-size: 17px; }
th, td { padding: 10px 14px; border-bottom: 1px solid var(--line); text-align: left; font-variant-numeric: tabular-nums; }
th { color: var(--ink-quiet); font-weight: 500; }
</style>
<body>
<section></section>
<table></table>
<script>
const DRAWING = { approved: "m5 12.8 4.6 4.7L19.2 7", declined: "m6 6 12 12 M18 6 6 18", out: "M12 5v9 M12 18.5v.1" };
const FOOD = '<svg class="food" viewBox="16 2 128 104" aria-hidden="true"><ellipse cx="80" cy="97" rx="56" ry="6" fill="#ecdcc4"/><rect x="36" y="82" width="88" height="13" rx="6" fill="#d98e3f"/><rect x="36" y="73" width="88" height="9" rx="4" fill="#6b3f2a"/><path d="M34 64h92l-14 14-18-6-20 7-22-7z" fill="#f6c445"/><path d="M32 55h96l-6 13-10-5-11 5-11-5-11 5-11-5-11 5-10-5-9 5z" fill="#6fae45"/><path d="M34 55c0-26 20-34 46-34s46 8 46 34z" fill="#d98e3f"/><ellipse cx="60" cy="33" rx="3" ry="1.8" fill="#f7e2b4"/><ellipse cx="76" cy="39" rx="3" ry="1.8" fill="#f7e2b4"/><ellipse cx="92" cy="33" rx="3" ry="1.8" fill="#f7e2b4"/><ellipse cx="104" cy="39" rx="3" ry="1.8" fill="#f7e2b4"/></svg>';
const section = document.querySelector("section");
const text = (cents) => "$" + (cents / 100).toFixed(2);
const escaped = (value) => String(value).replace(/[&<>"]/g, (sign) => "&#" + sign.charCodeAt(0) + ";");
let charge;
let tip = 0;
let isOut = false;
let drawn = "";

function glass() {
  if (!charge) return '<div class="glass"><p class="ask">Ready</p></div>';
  const sum = '<p class="sum">' + text(charge.amountCents + (charge.tipCents || tip)) + "</p>";
  const sheet = (look, drawing, title, hint, more = "") =>
    '<div class="glass ' + look + '"><svg class="mark" viewBox="0 0 24 24"><path d="' + DRAWING[drawing] + '"/></svg><p class="title">' +
    title + "</p>" + sum + '<p class="hint">' + hint + "</p>" + more + "</div>";
  if (charge.status === "succeeded") return sheet("good", "approved", "Approved", "Thank you. Enjoy your meal.", FOOD);
  if (!charge.isAtReader) return '<div class="glass"><p class="ask">Ready</p></div>';
  if (isOut) return sheet("out", "out", "Card removed", "Insert it again and leave it in until you see the green screen.");
  if (charge.declined) return sheet("bad", "declined", "Declined", "Nothing was charged.<br>Try another card.");
  const tips = [0, 10, 15, 20].map((percent) => {
    const cents = Math.round(charge.amountCents * percent / 100);
    const label = percent ? percent + "%<span>" + text(cents) + "</span>" : "No tip";
    return '<button data-tip="' + cents + '"' + (cents === tip ? ' class="chosen"' : "") + ">" + label + "</button>";
  });
  const parts = tip ? text(charge.amountCents) + " + " + text(tip) + " tip" : "&nbsp;";
  return '<div class="glass"><p class="place">' + escaped(charge.place) + "</p>" + sum + '<p class="parts">' + parts +
    '</p><div class="tips">' + tips.join("") + '</div><p class="ask">Insert, tap or swipe your card</p></div>';
}

function draw() {
  const waits = charge?.isAtReader;
  const act = (name, label) => '<button class="' + name + '" data-act="' + name + '"' + (waits ? "" : " disabled") + ">" + label + "</button>";
  const next = '<div class="reader">' + glass() + '<div class="slot"></div></div><div class="plastic' + (waits ? " free" : "") +
    '"></div><div class="acts">' + act("approve", "Approve") + act("decline", "Decline") + act("pull", "Pull out") + "</div>";
  if (next === drawn) return;
  drawn = next;
  section.innerHTML = next;
}

section.onclick = async ({ target }) => {
  const button = target.closest("button");
  if (!button) return;
  if (button.dataset.tip) tip = Number(button.dataset.tip);
  isOut = button.dataset.act === "pull";
  draw();
  if (!/approve|decline/.test(button.dataset.act)) return;
  await fetch("/reader", { method: "POST", body: JSON.stringify({ id: charge.id, act: button.dataset.act, tipCents: tip }) });
  await follow();
};

async function follow() {
  const charges = await (await fetch("/reader/charges" + location.search)).json();
  const current = charges.find((one) => one.isAtReader) ?? charges[0];
  if (current?.id !== charge?.id) [tip, isOut] = [0, false];
  charge = current;
  draw();
  document.querySelector("table").innerHTML = "<tr><th>Time<th>Order<th>Amount<th>Tip<th>Charge</tr>" + charges.map((one) =>
    "<tr><td>" + new Date(one.at).toLocaleTimeString("en-US") + "<td>" + escaped(one.orderNumber || one.reference) + "<td>" + text(one.amountCents) +
    "<td>" + text(one.tipCents) + "<td>" + escaped(one.status === "succeeded" ? "charged" : "not charged") + "</tr>").join("");
}

(async () => {
  for (;;) {
    await follow().catch(() => {});
    await new Promise((resolve) => setTimeout(resolve, 500));
  }
})();
</script>
`;
