import { showToast } from "../../../ui/overlays/toast";

/** Shows a sentence that takes a moment to read. */
export function showPanelFriendlyMessage(message: string, kind = "info", ttlMs = 6_500): void {
  showToast(message, kind, { ttlMs });
}
