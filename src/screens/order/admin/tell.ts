import { messageOf } from "../../../base/text";
import { SAVED_LATER, type Saving } from "../../../services/menu/edits/unsent";
import { showToast } from "../../../ui/overlays/toast";

/**
 * The screen shows a change at once. What becomes of it is told only when it is not in the cloud, or with `done` in any
 * case. Answers whether the change holds.
 */
export async function tellSaving(
  saving: Promise<Saving>,
  { done = "", failed = "❌ Not saved: " }: { done?: string; failed?: string } = {},
): Promise<boolean> {
  try {
    const end = await saving;
    if (end === "later") showToast(SAVED_LATER, "warning", { ttlMs: 6_500 });
    else if (done) showToast(done, "success", { ttlMs: 2_200 });
    return true;
  } catch (error) {
    console.warn("[ADMIN] Not saved:", error);
    showToast(failed + messageOf(error), "error", { ttlMs: 6_500 });
    return false;
  }
}
