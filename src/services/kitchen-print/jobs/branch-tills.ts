import { createSignal } from "../../../base/signal";
import { MINUTE } from "../../../base/time";
import { getBranchDevicesForPicker } from "../../devices/registry";
import { findOwnBindings } from "../bindings";
import { readOtherCounters } from "../counters";
import type { Counter } from "../rules/who-prints";

/** The branch's tills, for whoever has to know which of them prints a ticket. */
export interface BranchTills {
  /** None until the cloud has answered. They are read anew each minute in which somebody asks. */
  find(): readonly Counter[];
  /** One of them is known to be off by now. */
  askAnew(): void;
  /** Fires when they were read. */
  changed: ReturnType<typeof createSignal<void>>;
}

export function createBranchTills(branch: string): BranchTills {
  const changed = createSignal();
  let counters: readonly Counter[] = [];
  let askedAt = Number.NEGATIVE_INFINITY;
  let ownThen = findOwnBindings();
  const ask = async () => {
    counters = await readOtherCounters(await getBranchDevicesForPicker([branch]));
    changed.emit();
  };
  const askAnew = () => {
    askedAt = performance.now();
    ownThen = findOwnBindings();
    ask().catch(() => {});
  };
  return {
    changed,
    askAnew,
    find() {
      // whoever has just set this till up waits for what its notices say now
      if (performance.now() > askedAt + MINUTE || findOwnBindings() !== ownThen) askAnew();
      return counters;
    },
  };
}
