import type { Later } from "./window";

/** Somebody who waits until it is their turn. */
export interface Turn {
  /** Of the window that waits. */
  later: Later;
  begin(): void;
}

/** One after the other. */
export class Turns {
  private waiting: Turn[] = [];

  take(turn: Turn): void {
    this.waiting.push(turn);
    if (this.waiting.length === 1) turn.begin();
  }

  end(turn: Turn): void {
    this.leave((other) => other === turn);
  }

  /** A window that closes gives way to the others. */
  closeWindow(later: Later): void {
    this.leave((turn) => turn.later === later);
  }

  private leave(isOver: (turn: Turn) => boolean): void {
    const [first] = this.waiting;
    this.waiting = this.waiting.filter((turn) => !isOver(turn));
    if (this.waiting[0] !== first) this.waiting[0]?.begin();
  }
}
