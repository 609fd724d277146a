import { showToast } from "../../ui/overlays/toast";

/** For what nobody taps while a guest waits: it loads with the tap. */
export function openLate(part: string, open: () => Promise<unknown>): void {
  open().catch((error) => {
    console.warn(`[UI] ${part} not opened:`, error);
    showToast(`${part} could not be opened. Check the connection, then tap again.`, "error");
  });
}

/** Asks for a PIN before it begins. */
export function switchAdminMode(): void {
  openLate("Admin Mode", async () => (await import("./admin/mode")).toggleAdminMode());
}
