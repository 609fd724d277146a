const SAMPLE = "Salads and Soups, Bowls and Plates, Sandwiches";
/** In the usual font, at this size. */
const USUAL = { font: "650 100px", width: 2393 };

const known = new Map<string, number>();

/** How wide a font's letters are beside those of the usual one. By it a name is made to fit its card. */
export function letterWidthOf(font: string): number {
  if (font === "") return 1;
  const width = known.get(font) ?? measure(font) / USUAL.width;
  known.set(font, width);
  return width;
}

function measure(font: string): number {
  const canvas = document.createElement("canvas").getContext("2d")!;
  canvas.font = `${USUAL.font} ${font}`;
  return canvas.measureText(SAMPLE).width;
}
