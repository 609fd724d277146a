import type { Device, Till } from "../browser/device";
import type { Run } from "../day";
import { MENU } from "../shop";
import { attempt, pickTill } from "./staff";

/** Staff said that a dish has run out, or that there is some again. */
export interface BookedMark {
  dish: string;
  isOut: boolean;
  till: Till;
  /** They were told that the cloud has it. */
  isDone: boolean;
}

export function markStock(run: Run, device: Device): void {
  const till = pickTill(run, device);
  if (!till) return;
  const dish = run.random.pick([...MENU.keys()]);
  const mark: BookedMark = { dish, isOut: till.counter.tapDish(dish) !== undefined, till, isDone: false };
  attempt(run, till, `says that ${dish} ${mark.isOut ? "has run out" : "is there again"}`, async () => {
    run.marks.push(mark);
    const row = { kind: "item", id: dish, label: dish } as const;
    const outcome = await till.shell.saveStock([{ ...row, ...(mark.isOut && { duration: "lifetime" }) }]);
    mark.isDone = outcome === "saved";
  });
}
