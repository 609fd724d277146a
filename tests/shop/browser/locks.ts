import { type Turn, Turns } from "./turns";
import type { Later } from "./window";

type Work<T> = (lock: object | null) => Promise<T>;

interface LockOptions {
  /** Ends the waiting, not the work. */
  signal?: AbortSignal;
  /** Does not wait: whoever has the lock loses it, and hears so. */
  steal?: boolean;
  /** Does not wait either: without the lock the work is told so. */
  ifAvailable?: boolean;
}

interface LockTurn extends Turn {
  lose(): void;
}

/** A device's navigator.locks. A window that closes gives its locks back. */
export class DeviceLocks {
  private readonly locks = new Map<string, Turns<LockTurn>>();

  for(later: Later) {
    return {
      request: <T>(name: string, ...given: [Work<T>] | [LockOptions, Work<T>]): Promise<T> => {
        const work = given.at(-1) as Work<T>;
        const {
          signal,
          steal = false,
          ifAvailable = false,
        } = given.length > 1 ? (given[0] as LockOptions) : {};
        const turns = this.locks.get(name) ?? new Turns();
        this.locks.set(name, turns);
        if (ifAvailable && turns.areTaken()) return work(null);
        return new Promise((resolve, reject) => {
          let hasBegun = false;
          const turn: LockTurn = {
            later,
            begin() {
              hasBegun = true;
              later(0, () => {
                work({})
                  .then(resolve, reject)
                  .finally(() => turns.end(turn));
              });
            },
            lose: () => later(0, () => reject(new DOMException("The lock was stolen.", "AbortError"))),
          };
          signal?.addEventListener("abort", () => {
            if (hasBegun) return;
            turns.end(turn);
            reject(signal.reason);
          });
          if (steal) turns.takeAway(turn)?.lose();
          else turns.take(turn);
        });
      },
    };
  }

  closeWindow(later: Later): void {
    for (const turns of this.locks.values()) turns.closeWindow(later);
  }
}
