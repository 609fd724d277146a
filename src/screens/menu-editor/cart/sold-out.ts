import { showToast } from "../../../ui/overlays/toast";

/** A place for one message shows only the last, so all stand in it. */
export function tellSoldOut(names: readonly string[]): void {
  if (names.length === 0) return;
  showToast(`Out of stock: ${names.join(", ")}`, "warning", { ttlMs: 2400, place: "left" });
}
