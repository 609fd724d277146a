import { MINUTE } from "../../../base/time";
import { getBranchDevicesForPicker } from "../../devices/registry";
import { findOwnBindings } from "../bindings";
import { readOtherCounters } from "../counters";
import { getKitchenPrinters } from "../printers";
import { kv2PrinterIdFromJob } from "../rules/bindings";
import { type Counter, stationsFor, whoPrints } from "../rules/who-prints";
import type { Job } from "./open-jobs";

export type FindCounter = (job: Job) => Counter | undefined;

/**
 * Which counter prints a ticket that has failed or waits, and which one was asked for it; nothing while that is not known. A
 * ticket stays with the latter, unless that is off, or another one was set up for its printer since.
 */
export function counterFinder(
  branch: string,
  tellNews: () => void,
): Record<"findCounter" | "findAsked", FindCounter> {
  let counters: Counter[] = [];
  let askedAt = Number.NEGATIVE_INFINITY;
  let ownThen = findOwnBindings();
  const ask = async () => {
    counters = await readOtherCounters(await getBranchDevicesForPicker([branch]));
    tellNews();
  };
  const findAsked: FindCounter = ({ targetDeviceId }) => counters.find(({ id }) => id === targetDeviceId);
  const findCounter: FindCounter = (job) => {
    // whoever has just set this till up waits for what its notices say now
    if (performance.now() > askedAt + MINUTE || findOwnBindings() !== ownThen) {
      askedAt = performance.now();
      ownThen = findOwnBindings();
      ask().catch(() => {});
    }
    const asked = findAsked(job);
    if (kv2PrinterIdFromJob(job) === "") return asked;
    const [station] = stationsFor(job, getKitchenPrinters());
    return station && whoPrints(station, asked ? [asked, ...counters] : counters).counter;
  };
  return { findCounter, findAsked };
}
