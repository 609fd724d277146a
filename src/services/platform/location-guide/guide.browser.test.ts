/*
 * Walks the guide through its whole course on a stubbed reader whose answers follow the `tablet`
 * object: permission refused, permission given, location switched on. Changing that object is how
 * the test plays the person in Android's settings.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { askConfirm } from "../../../ui/overlays/dialog";
import { startLocationGuide } from "./guide";

afterEach(() => {
  vi.unstubAllGlobals();
  localStorage.removeItem("ps:panelApkMode");
});

test("the guide lies over an open dialog, leads from one setting to the next and goes by itself", async () => {
  const tablet = { permissionGranted: false, enabled: false };
  const reader = {
    getLocationServicesEnabled: async () => ({ ...tablet }),
    requestLocationPermission: vi
      .fn()
      .mockResolvedValueOnce({ granted: false })
      .mockImplementation(async () => {
        tablet.permissionGranted = true;
        return { granted: true };
      }),
  };
  vi.stubGlobal("StripeTerminalM2Bridge", reader);
  startLocationGuide();
  // Without the stored mark this browser does not count as Android, so the check ends before it
  // asks the reader.
  expect(await window.ApkLocationPermissionGuide!.check()).toEqual({ ok: true, skipped: true });

  localStorage.setItem("ps:panelApkMode", "1");
  askConfirm({ title: "Void order #41?" });
  await window.ApkLocationPermissionGuide!.check();
  const allow = page.getByRole("button", { name: "Allow Location" });
  await allow.click();
  await expect.element(page.getByRole("status")).toHaveTextContent("No permission yet.");
  // what it says must outlive the next look, which finds the same
  await window.ApkLocationPermissionGuide!.check();
  await expect.element(page.getByRole("status")).toHaveTextContent("No permission yet.");

  // This time permission is granted. The guide says so for 1.2 seconds, hides and checks anew;
  // `enabled` is still false, so it returns in the mode "location_off".
  await allow.click();
  await expect.element(page.getByRole("heading", { name: "Turn ON Location on this tablet" })).toBeVisible();
  const again = page.getByRole("button", { name: "Check again" }).element() as HTMLElement;
  // at once: the guide looks by itself every few seconds, and goes
  tablet.enabled = true;
  // Hiding the guide also lifts `inert` from the page's body; only then can the dialog's OK be
  // found and clicked.
  again.click();
  await expect.element(page.getByRole("button", { name: "OK" })).toBeVisible();
  await page.getByRole("button", { name: "OK" }).click();
});
