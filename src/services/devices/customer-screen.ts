import { serverTimestamp } from "firebase/firestore";
import { readNumber } from "../../base/money";
import { readText, type Stored, writeText } from "../../base/store";
import { awaitWrite } from "../cloud/branch";
import { saveBranchSettings } from "../cloud/branch-settings";
import { findRestaurantContext } from "../identity/context";
import { writeSettingsDevice } from "./settings-device";
import { createWaitingChanges } from "./waiting-changes";

/**
 * The type on the display that shows guests whose order is ready: an application of its own, which finds sizes and weights
 * in the settings of the branch.
 */
export interface CustomerText {
  name: "OrderNumber" | "Phone" | "Name" | "TimerLabel" | "TimerValue";
  label: string;
  /** Pixels, and the weight of the type. */
  size: number;
  weight: number;
}

const USUAL: readonly CustomerText[] = [
  { name: "OrderNumber", label: "Number", size: 25, weight: 1000 },
  { name: "Phone", label: "Phone", size: 17, weight: 700 },
  { name: "Name", label: "Name", size: 15, weight: 700 },
  { name: "TimerLabel", label: "Time Label", size: 10, weight: 500 },
  { name: "TimerValue", label: "Time Value", size: 15, weight: 700 },
];

type Measure = "size" | "weight";
const WORDS = { size: "FontSize", weight: "FontWeight" };
const fieldOf = (name: CustomerText["name"], measure: Measure) => `customerView${name}${WORDS[measure]}`;
const keyOf = (name: CustomerText["name"], measure: Measure) =>
  `customerView:${name.charAt(0).toLowerCase()}${name.slice(1)}${WORDS[measure]}`;

export function readCustomerTexts(): CustomerText[] {
  return USUAL.map((text) => ({
    ...text,
    size: valid("size", readText(keyOf(text.name, "size"))) ?? text.size,
    weight: valid("weight", readText(keyOf(text.name, "weight"))) ?? text.weight,
  }));
}

/** Nothing for what is no size or weight at all. */
function valid(measure: Measure, value: unknown): number | undefined {
  const number = Math.round(readNumber(value) ?? Number.NaN);
  if (measure === "size") return Number.isNaN(number) ? undefined : Math.min(160, Math.max(10, number));
  return number > 0 ? number : undefined;
}

/** An entry that makes no sense changes nothing. */
export function changeCustomerText(name: CustomerText["name"], measure: Measure, entry: unknown): Stored {
  const value = valid(measure, entry);
  if (value === undefined) return "stored";
  const stored = writeText(keyOf(name, measure), String(value));
  if (stored === "stored") customerTextChanges.add({ [fieldOf(name, measure)]: value });
  return stored;
}

const currentBranch = () => findRestaurantContext()?.branch ?? "";

/** Texts of the branch that were changed here. */
export const customerTextChanges = createWaitingChanges({
  key: "ps:customerScreenWaiting:v1",
  delayMs: 320,
  target: currentBranch,
  write: (fields) =>
    saveBranchSettings(currentBranch(), { ...fields, customerViewUpdatedAt: serverTimestamp() }),
});

/** Takes over what the branch has, but for what was changed here since. */
export function takeCustomerTexts(fields: Record<string, unknown>): void {
  for (const { name } of USUAL) {
    for (const measure of ["size", "weight"] as const) {
      const field = fieldOf(name, measure);
      const value = valid(measure, fields[field]);
      if (value !== undefined && !customerTextChanges.isWaiting(field))
        writeText(keyOf(name, measure), String(value));
    }
  }
}

/** All of them, as documents have them. */
export const customerTextFields = (): Record<string, number> =>
  Object.fromEntries(
    readCustomerTexts().flatMap(({ name, size, weight }) => [
      [fieldOf(name, "size"), size],
      [fieldOf(name, "weight"), weight],
    ]),
  );

/** Keeps the sizes with this device as well, for whoever takes its place. */
export function saveCustomerTextsWithDevice(): Promise<void> {
  return awaitWrite(
    writeSettingsDevice({ ...customerTextFields(), customerViewDeviceUpdatedAt: serverTimestamp() }),
  );
}

/** On this device alone: the branch keeps its own. */
export function resetCustomerTexts(): void {
  customerTextChanges.forget();
  for (const { name, size, weight } of USUAL) {
    writeText(keyOf(name, "size"), String(size));
    writeText(keyOf(name, "weight"), String(weight));
  }
}
