import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { createOverlay } from "./overlay";

const PAGE = URL.createObjectURL(
  new Blob(["<script>onload = () => document.body.append('Menu')</script><p>"], { type: "text/html" }),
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

  // the page came without its program
  const empty = URL.createObjectURL(new Blob(["<!doctype html>"], { type: "text/html" }));
  await open("nobody", empty);
  await page.getByRole("button", { name: "Close" }).first().click();
  expect(overlay.isOpen()).toBe(false);
  await open("nobody", empty);
  overlay.leave(() => heard.push("nobody"));
  expect(overlay.isOpen()).toBe(false);
  expect(heard).not.toContain("nobody");
});
