/*
 * Drives the kitchen printer form in a real document, by input events and clicks, and checks what
 * it keeps. The sign-in runs once before both tests; each test then gets a form and a place in the
 * page of its own from `openRoutes()`.
 */
import { render } from "lit-html";
import { beforeAll, expect, test } from "vitest";
import { signInForTest } from "../../../../services/cloud/test-cloud";
import type { ExtraPrintGroup } from "../../../../services/kitchen-print/rules/print-groups";
import { createStatus } from "../../../../services/printing/views/status";
import { createRoutes } from "./routes";

beforeAll(async () => {
  const { uid, branch } = await signInForTest();
  // Assigning to `localStorage` stores each property as an item, so both ids are there before any
  // form is opened.
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
});

function openRoutes(groups: readonly ExtraPrintGroup[]) {
  const place = document.body.appendChild(document.createElement("div"));
  // `draw` is declared only below, so it is wrapped: passing it directly would read it before it
  // has a value.
  const routes = createRoutes(
    createStatus(() => {}),
    () => draw(),
  );
  const draw = () =>
    render(
      routes.view(groups, () => {}),
      place,
    );
  draw();
  return { place, routes, draw };
}

test("what somebody types while the printers are being saved stays", async () => {
  const { place, routes, draw } = openRoutes([]);
  const field = (part: string) => place.querySelector<HTMLInputElement>(`#kv2-main-${part}`)!;
  const type = (part: string, text: string) => {
    field(part).value = text;
    field(part).dispatchEvent(new Event("input", { bubbles: true }));
  };
  type("name", "Grill");
  // Not awaited yet, so that the next typing falls between the start and the end of the saving.
  const saving = routes.save();
  type("name", "Grill station");
  await saving;
  draw();
  // "Grill" was sent, "Grill station" is in the field: the later text survives and still counts as
  // a change.
  expect([field("name").value, routes.isChanged()]).toEqual(["Grill station", true]);
  type("printer", "POS-80");
  await routes.save();
  expect(routes.isChanged()).toBe(false);
});

test("a group that is ticked stays where it was tapped, and no other one looks ticked", () => {
  const groups = ["bar", "fryer"].map((id) => ({ id, name: id, itemCount: 1 }));
  const { place } = openRoutes(groups);
  // The new printer's card comes last, and that is the one whose chips are read below.
  [...place.querySelectorAll("button")]
    .find(({ textContent }) => textContent?.includes("Add Printer"))!
    .click();
  // Read anew at each call, so the comparison sees the order after the click.
  const chips = () => [...place.querySelectorAll<HTMLLabelElement>("article:last-of-type .printers-chip")];
  const before = chips().map(({ textContent }) => textContent);
  chips().at(-1)!.click();
  expect(chips().map(({ textContent }) => textContent)).toEqual(before);
  expect(chips().map(({ control }) => (control as HTMLInputElement).checked)).toEqual([
    false,
    false,
    false,
    true,
  ]);
});
