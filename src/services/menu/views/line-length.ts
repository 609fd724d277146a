/** How many letters the longest line has at least, when these words stand on so many lines. */
export function lineLength(words: readonly string[], lines: number): number {
  if (lines === 1) return words.join(" ").length;
  const lengths = words.map((_, at) =>
    Math.max(words.slice(0, at).join(" ").length, lineLength(words.slice(at), lines - 1)),
  );
  return Math.max(1, Math.min(...lengths));
}
