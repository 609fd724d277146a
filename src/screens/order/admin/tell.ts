import { messageOf } from "../../../base/text";
import { SAVED_LATER, type Saving } from "../../../services/menu/edits/unsent";
import { showToast } from "../../../ui/overlays/toast";
import { explainRefusal } from "./forms/refusal";

/**
 * The screen shows a change at once. What becomes of it is told only when it is not in the cloud, or with `done` in any
 * case; `about` goes to the console when the account may not do it. Answers whether the change holds.
 */
export async function tellSaving(
  saving: Promise<Saving>,
  {
    done = "",
    failed = "❌ Not saved: ",
    about,
  }: { done?: string; failed?: string; about?: Parameters<typeof explainRefusal>[1] } = {},
): Promise<boolean> {
  try {
    const end = await saving;
    if (end === "later") showToast(SAVED_LATER, "warning", { ttlMs: 6_500 });
    // a second line has to be read
    else if (done) showToast(done, "success", { ttlMs: done.includes("\n") ? 6_500 : 2_200 });
    return true;
  } catch (error) {
    console.warn("[ADMIN] Not saved:", error);
    showToast(failed + messageOf(error), "error", { ttlMs: 6_500 });
    if (about) explainRefusal(error, about);
    return false;
  }
}
