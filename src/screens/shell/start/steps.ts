/** Runs one after the other. A step that fails keeps no other from running. */
export function runSteps(steps: (() => unknown)[]): void {
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      console.error("[START]", error);
    }
  }
}
