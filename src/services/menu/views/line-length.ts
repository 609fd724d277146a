/** How long the longest line is at least, when words of these lengths stand on so many lines. */
export function lineLength(words: readonly number[], lines: number, space = 1): number {
  const lengthOf = (line: readonly number[]) => line.reduce((sum, word) => sum + word + space, -space);
  if (lines === 1) return lengthOf(words);
  const lengths = words.map((_, at) =>
    Math.max(lengthOf(words.slice(0, at)), lineLength(words.slice(at), lines - 1, space)),
  );
  return Math.max(1, Math.min(...lengths));
}
