import type { TemplateResult } from "lit-html";
import { createHook } from "../../../base/hook";
import type { QuickLevel } from "../../../services/menu/rules/menu-types";
import type { CardFace } from "../../../services/menu/views/card";
import type { Area } from "../layout/geometry";

/**
 * What Admin Mode adds to the menu. Its modules load with it and fill these: no cashier pays for them.
 */

export interface CardOnScreen extends CardFace {
  level: QuickLevel;
  /** The grid area in which the card is drawn, for what stands over it. */
  place: string;
  /** Of its cell, as a part of the menu's. */
  height: number;
  /** At the bottom right of its area. */
  isInCorner: boolean;
}

export interface CardTools {
  /** Another one draws the card anew. */
  mark: unknown;
  view(): TemplateResult;
}

/** For each card, in its cell and before it, so that its styles can tell the card's. */
export const cardTools = createHook<[card: CardOnScreen], CardTools | undefined>();

/** In each area, over its cells, with its name. */
export const areaTools = createHook<[area: Area, isRequired: boolean], TemplateResult | undefined>();
