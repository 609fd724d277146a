/*
 * Runs ticketSentence on failed tickets and compares the whole text. A row's job fields are spread
 * over an error at the grill, so it shows whether the advice stays as it is or has its last words
 * turned to another counter.
 */
import { expect, test } from "vitest";
import type { PrintJob } from "./job";
import { ticketSentence } from "./ticket-sentences";
import type { Counter } from "./who-prints";

const help = "Grill is out of paper. Put in a new roll, then try again.";
const doubt = "grill has not printed its ticket. Printer on fire. Look whether it came out, and";

test.each<[where: string, said: string, job: Partial<PrintJob>, isOffered?: boolean]>([
  ["here", help, { result: { help } }, true],
  ["at another till", help.replace("try again", "tap Print again at Bar"), { result: { help } }],
  ["there, and nobody knows why", `${doubt} tap Print again at Bar if not.`, { error: "Printer on fire" }],
  [
    "there for a program that names no printer",
    `${doubt.replace("grill", "kitchen")} tap Print again at Bar if not.`,
    { kind: "kitchen_ticket", kv2PrinterId: "", error: "Printer on fire" },
  ],
  ["in the kitchen, as a receipt", help, { result: { help }, requestedByMode: "panel" }],
])("a ticket that failed %s says where to print it again", (_, said, job, isOffered = false) => {
  const failed = { status: "error", kv2PrinterId: "grill", ...job } as PrintJob;
  const state = { kind: "failed", isOffered, counter: { name: "Bar" } as Counter } as const;
  // Without printers to look in, the ticket is named by its printer id, "grill", or by its route,
  // "kitchen", where that id is empty.
  expect(ticketSentence(failed, state, { printers: [], now: 0 })).toBe(said);
});
