import { MINUTE } from "../../../src/base/time";

/** How to take back what a disk has not really stored yet. */
export class Past {
  private steps: { at: number; undo: () => void }[] = [];

  constructor(private readonly now: () => number) {}

  note(undo: () => void): void {
    const at = this.now();
    this.steps = [...this.steps.filter((step) => step.at > at - MINUTE), { at, undo }];
  }

  undo(since: number): void {
    const lost = this.steps.filter(({ at }) => at > since).reverse();
    for (const { undo } of lost) undo();
    this.steps = [];
  }
}
