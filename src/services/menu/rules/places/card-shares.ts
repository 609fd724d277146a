/** How a photo card divides its height, in percent. What is absent has no part. */
interface CardShares {
  image: number;
  title: number;
  description: number;
  price: number;
}

export interface CardSections {
  hasImage: boolean;
  title: string;
  hasDescription: boolean;
  hasPrice: boolean;
  /** The picture makes room for three levels. */
  hasLevels?: boolean;
}

/**
 * With all four parts the total is 20, so the picture gets 50, the description 20, title and price
 * 15 each.
 */
const WEIGHTS: CardShares = { image: 10, title: 3, description: 4, price: 3 };

const LONG_TITLE = 12;

export function sharesOf(card: CardSections): CardShares {
  const { hasImage, hasDescription, hasPrice, hasLevels = false } = card;
  const isLong = card.title.trim().length >= LONG_TITLE;
  const there = {
    image: hasImage,
    title: card.title.trim() !== "",
    // where its levels come, an empty description keeps its place until the others are known
    description: hasDescription || hasLevels,
    price: hasPrice,
  };
  const names = Object.keys(WEIGHTS) as (keyof CardShares)[];
  // With no part there the sum is 0; dividing by 1 instead keeps the shares at 0 rather than NaN.
  const total = names.reduce((sum, name) => sum + (there[name] ? WEIGHTS[name] : 0), 0) || 1;
  const even = Object.fromEntries(
    names.map((name) => [name, there[name] ? (WEIGHTS[name] / total) * 100 : 0]),
  ) as unknown as CardShares;

  // The description's weight is already in the total, so the picture keeps its height once a
  // description arrives. With picture, title and price: 50, 33 and 17.
  if (hasLevels && !hasDescription) {
    const price = hasPrice ? 17 : 0;
    return { image: even.image, title: there.title ? 100 - even.image - price : 0, description: 0, price };
  }
  if (!there.title) return even;
  // With all four parts 35 is left for the text: a short title takes 12 and the description 23, a
  // long one 18 and 17.
  if (there.description) {
    const left = 100 - even.image - even.price;
    const title =
      hasImage || hasPrice
        ? Math.max(Math.min(left, isLong ? 18 : 12), left - Math.min(isLong ? 58 : 65, left))
        : Math.min(30, left);
    return { ...even, title, description: left - title };
  }
  if (!hasPrice) return even;
  const image = hasImage ? Math.min(even.image, isLong ? 58 : 62) : 0;
  const left = 100 - image;
  // Bounds of the title's share. With a picture and a short title: 62 for the picture, 38 left,
  // title 26, price 12. Without a picture 100 - 18 = 82 is cut to 66, so the price gets 34.
  const [least, most] = hasImage ? (isLong ? [24, 32] : [18, 28]) : isLong ? [34, 74] : [28, 66];
  const title = Math.min(Math.max(least!, left - (hasImage ? 12 : 18)), most!);
  return { image, title, description: 0, price: left - title };
}
