/*
 * Lists the devices of every branch that guests can order at, and plays an event at one of them by
 * writing the log records it would leave. A request is checked against that list first, so
 * settings and devices are read anew each time. The records then go to the branch's `kioskLogs`.
 */
import { randomText } from "../../src/base/ids";
import { recordOf, textOf, wordOf } from "../../src/base/text";
import { everyBranch } from "../auth/accounts";
import type { Database } from "../database/types";
import { toChanges } from "../functions/orders/store";
import { isKioskEvent, type KioskEvent, type LogEntry, lengthOf, writeKioskLog } from "./kiosk-log";

/** A kiosk that guests can use now. */
interface Kiosk {
  branch: string;
  id: string;
  name: string;
  /** It asks for no card. */
  takesCash: boolean;
}

export function listKiosks(database: Database): Kiosk[] {
  return everyBranch(database).flatMap((branch) => {
    const settings = database.get(`branches/${branch}/settings/config`)?.fields ?? {};
    // The setting may be one id or a list: "a" and ["a"] both end as a flat list.
    const onCash = [settings.kioskWithoutPaymentDeviceIds].flat().map(wordOf);
    return database
      .query({ collection: `branches/${branch}/devices` })
      .map(({ path, fields }) => ({ id: path.split("/").at(-1)!, fields }))
      .filter(({ fields }) => wordOf(fields.type) === "public" && fields.active !== false)
      .map(({ id, fields }) => ({
        branch,
        id,
        name: textOf(fields.name) || id,
        takesCash: settings.kioskWithoutPayment === true || onCash.includes(wordOf(id)),
      }));
  });
}

/** Something has just happened at a kiosk. Answers what its log says now. */
export async function happenAtKiosk(sent: string, database: Database): Promise<{ said: string }> {
  const { branch, id, event } = recordOf(JSON.parse(sent));
  const kiosk = listKiosks(database).find((each) => each.branch === branch && each.id === id);
  if (!kiosk || !isKioskEvent(event)) throw new Error("There is no such kiosk.");
  // Reader tests go on to the log even where cash is taken.
  if (kiosk.takesCash && !isTest(event)) {
    return { said: `${kiosk.name} takes cash now: it asks for no card, and the guest has an order.` };
  }
  const call = { deviceId: kiosk.id, number: randomText(10) };
  // Written once from time 0 only to measure it. The second writing starts that much earlier, so a
  // log of 4000 ms begins 4000 ms ago and ends now.
  const length = lengthOf(writeKioskLog(event, { ...call, at: 0 }));
  const entries = writeKioskLog(event, { ...call, at: Date.now() - length });
  await storeKioskLog(database, kiosk.branch, entries);
  return { said: `${kiosk.name} has written ${entries.length} records.` };
}

const isTest = (event: KioskEvent) => event === "reader_test" || event === "bad_reader_test";

export async function storeKioskLog(
  database: Database,
  branch: string,
  entries: readonly LogEntry[],
): Promise<void> {
  await database.transaction((transaction) => {
    entries.forEach((entry, index) => {
      // The index keeps apart records of one moment: 1000_k1_0 and 1000_k1_1. Without it the later
      // would replace the earlier.
      const id = `${entry.at}_${entry.deviceId}_${index}`;
      transaction.set(`branches/${branch}/kioskLogs/${id}`, toChanges(entry));
    });
  });
}
