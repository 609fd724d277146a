import { shareOfWidth } from "../../../ui/fit";
import { type CardSections, sharesOf } from "../rules/places/card-shares";
import { lineLength } from "./line-length";
import type { PhotoFace } from "./photo-face";

/**
 * Where the texts of a card stand and how large they are, worked out from the number of their letters: measuring forty cards
 * would cost more than drawing them.
 */
interface PhotoFit {
  /** Pixels. */
  size: number;
  /** On a screen that gives the menu its full width. */
  fullSize: number;
  priceSize: number;
  descriptionSize: number;
  /** Percent of the card's height, the rest as a style has it. */
  imageHeight: number;
  titleBottom: string;
  descriptionTop: string;
  descriptionHeight: string;
  priceTop: string;
  /** A name of two lines needs more than the half that it has beside a price. */
  isLow: boolean;
}

/** The menu's region on the screen that the page is drawn for. Elsewhere everything shrinks nearly alike. */
const REGION = { width: 1363, height: 885 };
/** A name that is too long for it is cut. */
export const LEAST_SIZE = 17;
/** Of a letter to its height, and of a line. A word can have more wide letters than a text. */
const LETTER = 0.58;
const LETTER_IN_WORD = 0.66;
const LINE = 1.2;

function innerSize({ position: { left, right, top, bottom } }: PhotoFace) {
  const width = ((100 - left - right) / 100) * REGION.width;
  return {
    width: width - 36,
    // what it is in this window, for words that must stay whole
    ownWidth: width * shareOfWidth() - 36,
    height: ((100 - top - bottom) / 100) * REGION.height - 12,
  };
}

const legible = (size: number) => Math.max(LEAST_SIZE, Math.round(size));

export function fitCard(face: PhotoFace): PhotoFit {
  const {
    look,
    title,
    description,
    imageUrl,
    price,
    textSize,
    textScale,
    letterWidth = 1,
    levels = [],
  } = face;
  const { height, ...inner } = innerSize(face);
  const width = inner.width / letterWidth;
  const words = title.trim().split(/\s+/);
  const mostLines = words.length > 1 ? 2 : 1;
  const others = (price > 0 ? LINE : 0) + (description ? 1.3 : 0);
  const forHeight = (height * (imageUrl ? 0.6 : 0.92)) / (mostLines * LINE + others);
  // what is chosen for a dish steps back behind it, where there are many such cards
  const base = look === "extra" && !imageUrl && height < 240 ? textSize * 0.75 : textSize;
  const letters = words.map((word) => word.length);
  const forLines = width / (lineLength(letters, mostLines) * LETTER);
  const sizeIn = (room: number) => {
    const forWord = room / letterWidth / (Math.max(...letters) * LETTER_IN_WORD);
    return legible(Math.min(base * textScale, forLines, forWord, forHeight));
  };
  const size = sizeIn(inner.ownWidth);
  const priceSize = legible(Math.min(base, forHeight));
  const lines = title.length * LETTER * size > width ? 2 : 1;
  const fit = {
    size,
    fullSize: sizeIn(inner.width),
    priceSize,
    descriptionSize: legible(
      Math.min(size * 0.9, Math.sqrt((width * height * 0.2) / (description.length + 1) / 0.75)),
    ),
    imageHeight: 0,
    titleBottom: price > 0 ? "50%" : `calc(50% - ${(lines * LINE) / 2}em)`,
    descriptionTop: "50%",
    descriptionHeight: "50%",
    priceTop: "50%",
    isLow: !imageUrl && !description && mostLines * LINE * size > height / 2,
  };
  if (levels.length > 0 && !imageUrl) return { ...fit, titleBottom: "8px" };
  if (!imageUrl && !description) return fit;

  const sections: CardSections = {
    title,
    hasImage: imageUrl !== "",
    hasDescription: description !== "",
    hasPrice: price > 0,
    hasLevels: face.canHaveLevels === true,
  };
  const shares = sharesOf(sections);
  const partOf = (pixels: number) => (pixels / height) * 100;
  // a name takes from its picture what its lines need, and then from its description
  const priceNeeds = partOf(priceSize * LINE + 8);
  const priceShare = price > 0 ? (imageUrl ? Math.max(shares.price, priceNeeds) : priceNeeds) : 3;
  const titleNeeds = partOf(lines * LINE * size + 4);
  const titleShare = imageUrl ? Math.max(shares.title, titleNeeds) : titleNeeds;
  const rows = Math.ceil((description.length * LETTER_IN_WORD * fit.descriptionSize) / width);
  const descriptionShare = Math.max(
    0,
    Math.min(shares.description, partOf(rows * 1.3 * fit.descriptionSize + 4), 100 - priceShare - titleShare),
  );
  const below = priceShare + descriptionShare;
  const free = 100 - below - titleShare;
  // without a picture the texts stand in the middle
  const lift = imageUrl ? 0 : Math.max(0, free / 2);
  return {
    ...fit,
    imageHeight: imageUrl ? Math.max(0, free) : 0,
    titleBottom: `${below + lift}%`,
    descriptionTop: `${100 - below - lift}%`,
    descriptionHeight: `${descriptionShare}%`,
    priceTop: `${100 - priceShare - lift}%`,
  };
}

/** For a step: its name, and below it what it waits for. */
export function fitStep(face: PhotoFace): { size: number; toDoSize: number } {
  const { size } = fitCard(face);
  const { title, toDo } = face;
  if (!toDo) return { size, toDoSize: 0 };
  const { width, ownWidth, height } = innerSize(face);
  const inOneLine = Math.min(size, height * 0.4, width / (title.length * LETTER));
  const forWidth = (ownWidth - 32) / (`Choose: ${toDo}`.length * LETTER);
  return {
    size: inOneLine < LEAST_SIZE - 2 ? Math.min(size, height * 0.25) : inOneLine,
    toDoSize: Math.max(12, Math.min(20, height * 0.24, forWidth)),
  };
}

/** For a choice: each option has one row, its name another. */
export function fitOptions(face: PhotoFace): number {
  const { options = [], textSize } = face;
  const { width, height } = innerSize(face);
  const longest = Math.max(...options.map(({ label, price }) => label.length + (price ? 7 : 0)), 1);
  const forHeight = (height / (options.length + 1)) * 0.62;
  return Math.max(13, Math.min(textSize * 0.75, forHeight, (width - 44) / longest / 0.54));
}
