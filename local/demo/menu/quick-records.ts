import type { QuickCustomizationOption, QuickLevel } from "../../../src/services/menu/rules/menu-types";
import { idOf } from "./dishes";
import type { Option } from "./options";

/** Fields of quick items and groups, as the menu editor stores them. */

export const names = (name: string) => ({ name, title: name });

export function below(parentLevel: QuickLevel | null, ...parentIds: string[]) {
  return { parentLevel, revealOnLevel: parentLevel, parentId: parentIds[0] ?? null, parentIds };
}

/** What everybody gets is hidden from the kitchen by the slashes: it reads only what differs. */
export function kitchenTexts({ name, second, off }: { name: string; second: string; off?: Option["off"] }) {
  const mark = off ? "//" : "";
  return { printToKitchen: mark + name, printToKitchenSecondLanguage: mark + second };
}

export const optionId = ({ name }: Pick<Option, "name">) => `opt_${idOf(name)}`;

export function optionRecord(option: Option): QuickCustomizationOption {
  return {
    id: optionId(option),
    label: option.name,
    price: option.price,
    default: option.isDefault === true,
    ...(option.routes && { extraPrinterRoutes: option.routes }),
    ...(option.prep && { prep: option.prep }),
    ...kitchenTexts(option),
    ...(option.off && { defaultOffLabel: option.off.name, defaultOffPrintToKitchen: option.off.name }),
  };
}
