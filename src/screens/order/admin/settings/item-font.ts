import { messageOf } from "../../../../base/text";
import { editQuickMenu } from "../../../../services/menu/edits/quick-records";
import { SAVED_LATER } from "../../../../services/menu/edits/unsent";
import { showToast } from "../../../../ui/overlays/toast";
import { type ItemFont, keepItemFont } from "../../menu/item-font";
import { getState, redraw } from "../../state";

/** Gives all cards of this menu one size and weight, and new ones on this device the same. */
export async function changeItemFont({ size, weight }: Required<ItemFont>): Promise<void> {
  let count = 0;
  try {
    const end = await editQuickMenu({ viewId: getState().viewId }, (menu) => {
      count = menu.items.length;
      const items = menu.items.map((item) => ({ ...item, fontSize: size, fontWeight: weight }));
      return { ...menu, items };
    });
    keepItemFont({ size, weight });
    redraw();
    const done = `✅ Updated font size ${size}px + weight ${weight} for ${count} items.`;
    showToast(end === "saved" ? done : SAVED_LATER, end === "saved" ? "success" : "warning", {
      ttlMs: 2_800,
    });
  } catch (error) {
    showToast(`❌ Failed to update font sizes/weights: ${messageOf(error)}`, "error", { ttlMs: 6_500 });
  }
}
