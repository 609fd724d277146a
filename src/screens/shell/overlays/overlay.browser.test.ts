import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { createOverlay } from "./overlay";

const PAGE = URL.createObjectURL(
  new Blob(["<script id=settings>onload = () => document.body.append('Menu')</script><p>"], {
    type: "text/html",
  }),
);

test("a screen is told once for each opening, and one that is empty or away leaves a way out", async () => {
  const heard: string[] = [];
  const texts = { loading: "Opening…", slow: "No menu.", loaded: "Loaded." };
  const overlay = createOverlay({ id: "o", frameId: "f", title: "Menu", texts });
  const layer = document.querySelector<HTMLElement>("#o")!;
  const header = layer.querySelector("header")!;
  const open = (name: string, address = PAGE) => overlay.open(address, () => heard.push(name));

  await open("first");
  expect(heard).toEqual(["first"]);
  expect(getComputedStyle(header).display).toBe("none");
  overlay.leave(() => heard.push("back"));
  expect(overlay.isOpen()).toBe(true);
  overlay.close();
  expect(getComputedStyle(layer).visibility).toBe("hidden");

  // as fast as two hands can: what is closed again before it shows stays closed
  const quick = open("second");
  overlay.close();
  await quick;
  expect(getComputedStyle(layer).visibility).toBe("hidden");
  await open("third");
  expect(heard).toEqual(["first", "back", "second", "third"]);
  overlay.close();

  // the page came without its program, or a web server says in its place that it does not reach ours
  for (const text of ["<script id=settings></script>", "<h1>502 Bad Gateway</h1>"]) {
    const missing = URL.createObjectURL(new Blob([text], { type: "text/html" }));
    await open("nobody", missing);
    const close = async () => {
      await page.getByRole("button", { name: "Close" }).first().click();
      return !overlay.isOpen();
    };
    // right after the last time it counts as the second half of a double tap
    await expect.poll(close).toBe(true);
    await open("nobody", missing);
    overlay.leave(() => heard.push("nobody"));
    expect(overlay.isOpen()).toBe(false);
  }
  expect(heard).not.toContain("nobody");
});
