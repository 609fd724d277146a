import { currentTime } from "../../../base/clock";
import { readJson, writeJson } from "../../../base/store";
import { recordOf } from "../../../base/text";
import { readTime } from "../../../base/time";
import { branchKey } from "../../identity/branch-key";
import { noteNew } from "../../outbox/journal";
import type { Job } from "./open-jobs";

/**
 * When this till last tried a failed ticket again. In an outage the cloud hears of that later, and after a power cut never:
 * whoever then read once more that the printer has no paper would have the dishes cooked twice.
 */
const KEY = "ps:ticketsTriedAgain:v1";
const MOST = 20;

const readTries = () => Object.entries(readJson(branchKey(KEY), recordOf) ?? {});

export function noteTry({ id }: Job): void {
  write([...triesBut(id), [id, currentTime()]]);
}

/** That try has failed, too: what the printer said of it holds, also where this till's clock is some seconds fast. */
export function forgetTry({ id }: Job): void {
  write(triesBut(id));
}

const triesBut = (id: string) => readTries().filter(([other]) => other !== id);

function write(tries: [id: string, triedAt: unknown][]): void {
  const key = branchKey(KEY);
  writeJson(key, Object.fromEntries(tries.slice(-MOST)));
  noteNew(key);
}

/** Whether that was after the failure that the cloud knows of. */
export function wasTriedSince({ id, printedAt }: Job): boolean {
  const [, triedAt] = readTries().find(([other]) => other === id) ?? [];
  // a failure that the cloud has not dated yet has just happened
  return Number(triedAt ?? 0) > (readTime(printedAt) ?? Number.POSITIVE_INFINITY);
}
