import {
  mostSelections,
  normalizeCustomizationRules,
} from "../../../../services/menu/rules/customization-rules";
import { showToast } from "../../../../ui/overlays/toast";

/** Whether a choice can still be made with so many options. Says so when it cannot. */
export function isEnough(title: string, stored: unknown, optionsLeft: number): boolean {
  const rules = normalizeCustomizationRules(stored);
  const most = mostSelections(rules, optionsLeft);
  if (rules.minNumber <= most) return true;
  const text = `Guests have to choose ${rules.minNumber} of "${title}", and only ${most} would be left to choose. Lower its "Minimum number" first.`;
  showToast(text, "error", { ttlMs: 9_000 });
  return false;
}
