import { serverTimestamp } from "firebase/firestore";
import { readNumber } from "../../base/money";
import { readText, remove, type Stored, writeText } from "../../base/store";
import { textOf } from "../../base/text";
import { findRestaurantContext } from "../identity/context";
import { getSettingsDeviceId, writeSettingsDevice } from "./settings-device";
import { createWaitingChanges } from "./waiting-changes";

/** How this device shows orders and menus, as its settings say. */

export const GRID_SETTINGS = "ps:orders";
export const DETAILS_SCALE = "ps:detailsFontScale";
const CARD_TEXT_SCALE = "ps:m2FontScale";
const CART_TEXT_SCALE = "ps:m2CartScale";
const ITEM_BOX_COLOUR = "ps:itemBoxBg";

interface Size {
  key: string;
  /** In the device's document. */
  field: string;
  usual: number;
  least: number;
  most: number;
  step: number;
}

const scale = (key: string, field: string, usual: number): Size => ({
  key,
  field,
  usual,
  least: 0.5,
  most: 1.6,
  step: 0.05,
});
const count = (key: string, field: string, usual: number): Size => ({
  key,
  field,
  usual,
  least: 2,
  most: 12,
  step: 1,
});

const SIZES = {
  details: scale(DETAILS_SCALE, "psDetailsFontScale", 1),
  orders: scale(`${GRID_SETTINGS}FontScale`, "psOrdersFontScale", 1),
  columns: count(`${GRID_SETTINGS}Cols`, "psOrdersCols", 4),
  rows: count(`${GRID_SETTINGS}Rows`, "psOrdersRows", 3),
  cards: scale(CARD_TEXT_SCALE, "psM2FontScale", 0.9),
  cart: scale(CART_TEXT_SCALE, "psM2CartScale", 1.35),
};

export type SizeName = keyof typeof SIZES;

/** As it is drawn, and as Settings shows it and steps from it. */
export function readSize(name: SizeName): number {
  const size = SIZES[name];
  return within(size, readNumber(readText(size.key)) ?? size.usual);
}

function within({ least, most, step }: Size, value: number): number {
  const stepped = Math.round(Math.min(most, Math.max(least, value)) / step) * step;
  return Math.round(stepped * 100) / 100;
}

/** One step up or down. */
export function stepSize(name: SizeName, direction: 1 | -1): Stored {
  const size = SIZES[name];
  return change(size, within(size, readSize(name) + direction * size.step));
}

/** How many cards the board shows at once, and how large their type is. */
interface GridSize {
  columns: number;
  rows: number;
  scale: number;
}

export function readGridSize(): GridSize {
  return { columns: readSize("columns"), rows: readSize("rows"), scale: readSize("orders") };
}

/** How large the type is in the panel, where the selected order's guest and money stand. */
export const readDetailsScale = () => readSize("details");

/** The ground of the cards on the order screen, and how large their type and that of its cart is. */
export function readOrderScreenLook(): { itemBoxColour: string; cardScale: number; cartScale: number } {
  const colour = textOf(readText(ITEM_BOX_COLOUR));
  return {
    itemBoxColour: /^#[\da-f]{6}$/i.test(colour) ? colour : "#ffffff",
    cardScale: readSize("cards"),
    cartScale: readSize("cart"),
  };
}

export function chooseItemBoxColour(colour: string): Stored {
  return change({ key: ITEM_BOX_COLOUR, field: "psItemBoxBg" }, colour);
}

function change({ key, field }: Pick<Size, "key" | "field">, value: number | string): Stored {
  const stored = writeText(key, String(value));
  if (stored === "stored") deviceChanges.add({ [field]: value });
  return stored;
}

/** Everything that is chosen for this device alone. A replaced computer gets it back from the device's document. */
export const deviceChanges = createWaitingChanges({
  key: "ps:preferencesWaiting:v1",
  delayMs: 350,
  target: () => `${findRestaurantContext()?.branch ?? ""}/${getSettingsDeviceId()}`,
  write: (fields) => writeSettingsDevice({ ...fields, psUiUpdatedAt: serverTimestamp() }),
});

/** Takes over what the cloud has, but for what was chosen here since. The colour stays the device's own. */
export function takeSizes(fields: Record<string, unknown>): void {
  for (const size of Object.values(SIZES)) {
    const value = readNumber(fields[size.field]);
    if (value !== undefined && !deviceChanges.isWaiting(size.field)) {
      writeText(size.key, String(within(size, value)));
    }
  }
}

/** What a device is set back to, whatever a new one begins with. */
const FACTORY: Record<SizeName, number> = {
  details: 1.15,
  orders: 0.9,
  columns: 7,
  rows: 3,
  cards: 0.9,
  cart: 1.05,
};

/** On the device alone. */
export function resetLook(): void {
  for (const [name, value] of Object.entries(FACTORY)) writeText(SIZES[name as SizeName].key, String(value));
  remove(ITEM_BOX_COLOUR);
}

/** All of it, as the device's document has it. */
export function lookFields(): Record<string, unknown> {
  const sizes = Object.entries(SIZES).map(([name, { field }]) => [field, readSize(name as SizeName)]);
  return { ...Object.fromEntries(sizes), psItemBoxBg: readOrderScreenLook().itemBoxColour };
}
