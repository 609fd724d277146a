import { latePart } from "../../../base/late-part";
import { showToast } from "../../../ui/overlays/toast";

/** They are no part of the shell's start: it loads them afterwards, so that they open at once, with or without a network. */
export const loadSettings = latePart(async (logOut: () => Promise<void>) => {
  const { createSettings } = await import("./settings");
  return createSettings(logOut);
});

export async function openSettings(logOut: () => Promise<void>, only?: string): Promise<void> {
  try {
    (await loadSettings(logOut)).open(only);
  } catch (error) {
    console.error("[SETTINGS]", error);
    showToast("Settings could not be loaded. Check the connection, then try again.", "error");
  }
}
