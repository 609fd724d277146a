import type { Later } from "./window";

/** Somebody who waits until it is their turn. */
export interface Turn {
  /** Of the window that waits. */
  later: Later;
  begin(): void;
}

/** What the programs of a closed window were in the middle of asks for nothing more. */
const closed = new WeakSet<Later>();

/** One after the other. */
export class Turns<Kind extends Turn = Turn> {
  private waiting: Kind[] = [];

  areTaken(): boolean {
    return this.waiting.length > 0;
  }

  take(turn: Kind): void {
    if (closed.has(turn.later)) return;
    this.waiting.push(turn);
    if (this.waiting.length === 1) turn.begin();
  }

  /** Takes the turn of whoever has it, and answers who that was. */
  takeAway(turn: Kind): Kind | undefined {
    const [loser, ...others] = this.waiting;
    this.waiting = [turn, ...others];
    turn.begin();
    return loser;
  }

  end(turn: Kind): void {
    this.leave((other) => other === turn);
  }

  /** A window that closes gives way to the others. */
  closeWindow(later: Later): void {
    closed.add(later);
    this.leave((turn) => turn.later === later);
  }

  private leave(isOver: (turn: Kind) => boolean): void {
    const [first] = this.waiting;
    this.waiting = this.waiting.filter((turn) => !isOver(turn));
    if (this.waiting[0] !== first) this.waiting[0]?.begin();
  }
}
