/** Those that once failed, and `count` others; `SEEDS=5000 FIRST=1000` in the environment tries more, from there on. */
export function seeds(count: number, failed: number[] = []): number[] {
  const { SEEDS = count, FIRST = 1 } = process.env;
  const others = Array.from({ length: Number(SEEDS) }, (_, at) => Number(FIRST) + at);
  return [...new Set([...failed, ...others])];
}
