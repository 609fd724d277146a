/** How long the work takes, in milliseconds, in the middle of so many runs. */
export async function median(work: (run: number) => unknown, runs = 21): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < runs; run++) {
    const start = performance.now();
    await work(run);
    times.push(performance.now() - start);
  }
  return times.sort((one, other) => one - other)[runs >> 1]!;
}
