import { expect, test } from "vitest";
import { initPanelWarningBanner, showPanelWarningBanner } from "./warning-banner";

test("a warning that is dismissed in one window does not come back in another", async () => {
  const shown = () => document.querySelector(".warning-banner")?.textContent;
  initPanelWarningBanner(document.body);
  showPanelWarningBanner("Order #44 was not voided.");
  await expect.poll(shown).toContain("#44");
  const other = document.body.appendChild(document.createElement("iframe"));
  const [key] = Object.keys(localStorage).filter((name) => name.startsWith("ps:warningBanner"));
  other.contentWindow!.localStorage.removeItem(key!);
  await expect.poll(shown).toBeUndefined();
  showPanelWarningBanner("Order #45 was not voided.");
  await expect.poll(shown).toContain("#45");
  expect(shown()).not.toContain("more");
  other.remove();
});
