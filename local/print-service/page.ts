/*
 * Turns taken jobs and the service's state into HTML strings. The page arrives without tickets:
 * its script opens /live, and each "job" event there brings one finished article. Choices go the
 * other way: a change in the header is posted to /fault or /off, and the service's events then set
 * the inputs on every open page, so that they agree.
 */
import { drawPaper, escapeText } from "../../src/services/printing/rules/paper/drawing/drawing";
import { paperChars } from "../../src/services/printing/rules/printer-config";
import type { Job } from "./jobs";
import type { Printer } from "./printers";

/** What the printers do with the next jobs, to try what the staff then sees. */
export const FAULTS = {
  none: "Ready",
  paper: "Out of paper",
  refused: "Refuses jobs",
  late: "Prints, answers late",
  silent: "Does not answer",
  stopped: "Service not running",
  uninstalled: "None installed",
} as const;

/**
 * A key added to FAULTS becomes a choice on the page and is accepted by POST /fault, but it
 * changes nothing until the service compares `fault` with it.
 */
export type Fault = keyof typeof FAULTS;

/**
 * The service passes the result through JSON.stringify, which turns its line breaks into \n. That
 * keeps the article on one "data:" line of the event stream, where a real line break would end the
 * field.
 */
export function drawJob(job: Job): string {
  // Formatted here, so the time is in the zone of the service's computer, whatever the browser's
  // is.
  const time = new Date(job.time).toLocaleTimeString("en-US");
  return `<article>
    <header><b>${escapeText(job.printer)}</b> ${job.paperWidth} mm, ${job.way}<time>${time}</time></header>
    ${drawPaper(job.paper, paperChars(job))}
  </article>`;
}

/** The printers are those of the demo restaurant, which can be made to fail. */
export function drawPage(fault: Fault, printers: Printer[], off: string[]): string {
  // The script finds a radio by [value=...] without quotes, so each key of FAULTS has to be a
  // valid CSS identifier: "late" works, a key that starts with a digit would throw.
  const choices = Object.entries(FAULTS).map(
    ([name, text]) =>
      `<label><input type="radio" name="fault" value="${name}"${name === fault ? " checked" : ""}>${text}</label>`,
  );
  const switches = printers.map(({ name, address = "" }) => {
    const text = escapeText(name);
    // `off` holds plain names, so the comparison uses `name`, not the escaped text. The browser
    // decodes the value again, and the script posts plain names back.
    return `<label><input type="checkbox" name="off" value="${text}"${off.includes(name) ? " checked" : ""}>${text} ${address}</label>`;
  });
  // The faults stand before the switches because the script takes the first input with a matching
  // value, even if a printer is named "paper".
  const faults = `<fieldset><legend>Printers</legend>${choices.join("")}</fieldset>
  <fieldset><legend>Switch off</legend><span aria-hidden="true">Switch off:</span>${switches.join("")}</fieldset>`;
  // Nothing may stand inside <main>, not even a space: the style hides the "Nothing printed yet"
  // line as soon as main is not :empty.
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Printed tickets</title>
<style>${STYLE}</style>
<body>
<header class="top">
  <h1>Printed tickets</h1>
  <p>${printers.length > 0 ? "What comes out of the restaurant's printers" : "Copies of what this computer has printed"}, newest first.</p>
  ${printers.length > 0 ? faults : ""}
</header>
<main></main>
<p class="empty">Nothing printed yet. A ticket appears here as soon as a screen prints it.</p>
<script>${SCRIPT}</script>
`;
}

const STYLE = `
  :root { color: #1c2430; background: #e9ecef; font: 16px/1.4 Inter, system-ui, sans-serif; }
  body { margin: 0; }
  .top { display: flex; flex-wrap: wrap; align-items: center; gap: 8px 20px; padding: 14px 28px;
    background: #fff; border-bottom: 1px solid #d5dae0; position: sticky; top: 0; z-index: 1; }
  h1 { font-size: 22px; margin: 0; }
  .top p { margin: 0; color: #566173; flex: 1; min-width: 260px; }
  fieldset { display: flex; flex-wrap: wrap; align-items: center; border: 0; padding: 0; margin: 0; gap: 4px; }
  legend { position: absolute; clip-path: inset(50%); }
  label { display: flex; align-items: center; height: 48px; padding: 0 16px; border-radius: 10px; cursor: pointer; }
  label:hover { background: #f1f3f5; }
  label:has(:checked) { background: #1c2430; color: #fff; }
  label:has(:focus-visible) { outline: 3px solid #2f6fed; }
  input { position: absolute; opacity: 0; }
  main { display: flex; flex-wrap: wrap; align-items: flex-start; gap: 28px; padding: 28px; }
  main:not(:empty) + .empty { display: none; }
  .empty { text-align: center; color: #566173; margin: 18vh 28px; font-size: 18px; }
  article header { display: flex; gap: 8px; padding: 0 4px 8px; font-size: 14px; color: #566173; }
  article b { color: #1c2430; }
  time { margin-left: auto; font-variant-numeric: tabular-nums; }
  svg { display: block; background: #fffefb; box-shadow: 0 1px 2px #1c24301f, 0 8px 24px #1c243014; }
`;

/**
 * Jobs come oldest first and each goes to the top, so the newest ends up first; past 200 the
 * bottom one goes. After a lost connection EventSource reconnects by itself with the last id, and
 * the service sends only newer jobs. Setting `checked` from a script fires no "change", so an
 * incoming event is not posted back.
 */
const SCRIPT = `
  const jobs = document.querySelector("main");
  const live = new EventSource("/live");
  live.addEventListener("job", ({ data }) => {
    jobs.insertAdjacentHTML("afterbegin", JSON.parse(data));
    if (jobs.children.length > 200) jobs.lastElementChild.remove();
  });
  const offSwitches = [...document.querySelectorAll("[name=off]")];
  const post = (path, body) => fetch(path, { method: "POST", body: JSON.stringify(body) });
  live.addEventListener("fault", ({ data }) => {
    document.querySelector("[value=" + data + "]").checked = true;
  });
  live.addEventListener("off", ({ data }) => {
    const off = JSON.parse(data);
    for (const input of offSwitches) input.checked = off.includes(input.value);
  });
  document.querySelector(".top").addEventListener("change", ({ target }) => {
    if (target.name === "fault") post("/fault", { fault: target.value });
    else post("/off", { printers: offSwitches.filter((input) => input.checked).map((input) => input.value) });
  });
`;
