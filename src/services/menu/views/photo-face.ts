import type { CardPosition } from "../rules/menu-types";

/** What stands on a card of a menu that was laid out by hand. */
export interface PhotoFace {
  id: string;
  look: "dish" | "choice" | "extra" | "step" | "note";
  title: string;
  description: string;
  imageUrl: string;
  price: number;
  position: CardPosition;
  /** Pixels, on the screen that the page is drawn for. */
  textSize: number;
  /** Of the title, beside the usual 1. */
  textScale: number;
  /** How wide the letters of another font are beside those of the usual one. */
  letterWidth?: number;
  colour?: string | undefined;
  titleColour?: string | undefined;
  isChosen?: boolean;
  isSoldOut?: boolean;
  /** What is still to be chosen: on the choice itself how much, on a step of what. */
  toDo?: string | undefined;
  options?: readonly PhotoOption[];
  /** Stand over the picture while the extra is chosen. */
  levels?: readonly { id: string; word: string; price: number; isChosen: boolean }[];
  canHaveLevels?: boolean;
}

interface PhotoOption {
  id: string;
  label: string;
  price: number;
  count: number;
  /** It can be had several times, so it has a − and says how many. */
  repeats: boolean;
  isSoldOut: boolean;
}
