import { Turns } from "./turns";
import type { Later } from "./window";

/** A device's navigator.locks. A window that closes gives its locks back. */
export class DeviceLocks {
  private readonly locks = new Map<string, Turns>();

  for(later: Later) {
    return {
      request: <T>(name: string, _: object, work: () => Promise<T>): Promise<T> => {
        const turns = this.locks.get(name) ?? new Turns();
        this.locks.set(name, turns);
        return new Promise((resolve, reject) => {
          const turn = {
            later,
            begin: () =>
              later(0, () => {
                work()
                  .then(resolve, reject)
                  .finally(() => turns.end(turn));
              }),
          };
          turns.take(turn);
        });
      },
    };
  }

  closeWindow(later: Later): void {
    for (const turns of this.locks.values()) turns.closeWindow(later);
  }
}
