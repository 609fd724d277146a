import { render } from "lit-html";
import { expect, test } from "vitest";
import { signInForTest } from "../../../../services/cloud/test-cloud";
import { createStatus } from "../../../../services/printing/views/status";
import { createRoutes } from "./routes";

test("what somebody types while the printers are being saved stays", async () => {
  const { uid, branch } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const place = document.body.appendChild(document.createElement("div"));
  const routes = createRoutes(
    createStatus(() => {}),
    () => draw(),
  );
  const draw = () =>
    render(
      routes.view([], () => {}),
      place,
    );
  draw();
  const name = place.querySelector<HTMLInputElement>("#kv2-main-name")!;
  const type = (text: string) => {
    name.value = text;
    name.dispatchEvent(new Event("input", { bubbles: true }));
  };
  type("Grill");
  const saving = routes.save();
  type("Grill station");
  await saving;
  draw();
  expect([name.value, routes.isChanged()]).toEqual(["Grill station", true]);
  await routes.save();
  expect(routes.isChanged()).toBe(false);
});
