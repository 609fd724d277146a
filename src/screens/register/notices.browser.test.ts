/*
 * Checks that alert() writes to the notice box instead of blocking.
 */
import { expect, test } from "vitest";
import { installRegisterAlertToNotice } from "./notices";

// The kind follows the rewritten text: "Print failed" becomes a sentence without "failed", hence
// info.
test.each([
  ["Print failed: no paper", "Service is not connected. Please check setup and try again.", "info"],
  ["Failed to save. Check console.", "Failed to save. please try again.", "error"],
  ["", "Please check the action and try again.", "info"],
])("an alert of %o stops nobody", (message, text, kind) => {
  installRegisterAlertToNotice();
  alert(message);
  const box = document.getElementById("registerInlineNotice")!;
  expect([box.textContent, box.dataset.kind]).toEqual([text, kind]);
});
