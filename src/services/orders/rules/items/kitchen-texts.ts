import { firstText, textOf, wordOf } from "../../../../base/text";

/** What the kitchen needs to know of a dish or of something chosen for it. */
export interface KitchenTexts {
  /** The preparation that it needs; one that is out of stock takes the dish along. */
  prep?: string;
  /** What tickets say in place of the name. */
  printToKitchen?: string;
  printToKitchenSecondLanguage?: string;
  extraPrinterRoutes?: string[];
}

/** Only what there is: a line without extras stays small. */
export function readKitchenTexts(stored: { readonly [field: string]: unknown }): KitchenTexts {
  const prep = textOf(stored.prep);
  const first = kitchenText(stored.printToKitchen);
  const second = kitchenText(
    firstText(
      stored.printToKitchenSecondLanguage,
      stored.kitchenTextSecondLanguage,
      stored.kitchenLabelSecondLanguage,
      stored.printToKitchen2,
      stored.printToKitchenSecond,
      stored.secondLanguage,
      stored.nameSecondLanguage,
      stored.titleSecondLanguage,
    ),
  );
  const routes = Array.isArray(stored.extraPrinterRoutes)
    ? new Set(stored.extraPrinterRoutes.map(wordOf).filter(Boolean))
    : undefined;
  return {
    ...(prep && { prep }),
    ...(first && { printToKitchen: first }),
    ...(second && { printToKitchenSecondLanguage: second }),
    ...(routes?.size && { extraPrinterRoutes: [...routes] }),
  };
}

/** Older menus hold missing values written out as words. */
export function kitchenText(value: unknown): string {
  const text = textOf(value);
  return /^(nan|undefined|null|false|true)$/i.test(text) ? "" : text;
}
