import { openRecords, type Records } from "../../base/records";
import { createSignal } from "../../base/signal";
import { onStoreChange, readText, remove, writeJson } from "../../base/store";
import { recordOf, textOf } from "../../base/text";
import { findRestaurantContext } from "../identity/context";
import { readClipboard, writeClipboard } from "../platform/clipboard";
import {
  type CardCopy,
  COPY_MARK,
  type CopyMeta,
  readCopyRecord,
  recordOfCopy,
} from "./rules/cards/copied-record";

/**
 * Cards that somebody has copied in the menu editor, for every window of this device, and by the machine's clipboard for
 * others. They stay when he logs out, to be pasted in another branch of his.
 */

const KEY = "cardClipboard";
/** Characters. The small store has to keep its room for orders; a larger copy stands in the large one. */
const SMALL = 300_000;
const LARGE = "copy";

/** In the small store, in place of a copy that stands in the large one. */
interface Elsewhere {
  _cardsInRecords?: number;
}

async function withRecords<Answer>(work: (records: Records) => Promise<Answer>): Promise<Answer> {
  const records = await openRecords(KEY);
  try {
    return await work(records);
  } finally {
    records.close();
  }
}

function parse(text: string | undefined): unknown {
  try {
    return JSON.parse(text ?? "null");
  } catch {
    return null;
  }
}

/** Only the account that has copied them can paste them, also after it has moved to another branch. */
function isForeign(record: unknown): boolean {
  const account = textOf(recordOf(recordOf(record)._meta).account);
  return account !== "" && account !== findRestaurantContext()?.uid;
}

function readOwn(): unknown {
  const stored = parse(readText(KEY));
  return isForeign(stored) ? null : stored;
}

/** In whichever window of this device somebody has copied or pasted. */
export const copiedCardsChanged = createSignal();

let count: number | undefined;
onStoreChange(KEY, () => {
  count = undefined;
  copiedCardsChanged.emit();
});

/** How many cards there are to paste. */
export function countCopiedCards(): number {
  if (count === undefined) {
    const stored = readOwn();
    const elsewhere = (recordOf(stored) as Elsewhere)._cardsInRecords;
    count = elsewhere ?? readCopyRecord(stored, Date.now())?.cards.length ?? 0;
  }
  return count;
}

/** Fails when the device cannot keep it whole: dishes without what they open could not be ordered. */
export async function keepCopiedCards(copy: Omit<CardCopy, "from">, meta: CopyMeta): Promise<void> {
  const record = recordOfCopy(copy, { ...meta, account: findRestaurantContext()?.uid ?? "" });
  const text = JSON.stringify(record);
  if (text.length > SMALL || writeJson(KEY, record) !== "stored") {
    const note: Elsewhere = { _cardsInRecords: copy.cards.length };
    await withRecords((records) => records.put(LARGE, record));
    if (writeJson(KEY, { ...record, cards: [], submenus: {}, ...note }) !== "stored") {
      await dropLarge();
      throw new Error("This device's storage is full.");
    }
  }
  void writeClipboard(text);
}

const dropLarge = () => withRecords((records) => records.remove([LARGE]));

/** The newest copy of this device or of the machine's clipboard. */
export async function readCopiedCards(): Promise<CardCopy | undefined> {
  const now = Date.now();
  const stored = readOwn();
  let own = readCopyRecord(stored, now);
  if ((recordOf(stored) as Elsewhere)._cardsInRecords !== undefined) {
    const large = await withRecords((records) => records.read(LARGE));
    const found = readCopyRecord(large.get(LARGE), now);
    // the browser may have cleared one store and not the other
    own = found?.copiedAt === own?.copiedAt ? found : undefined;
  }
  const hasOwn = own !== undefined && own.cards.length > 0;
  const shared = await readShared(now, hasOwn);
  if (shared && shared.copiedAt > (own?.copiedAt ?? -1)) return shared;
  return hasOwn ? own : undefined;
}

async function readShared(now: number, hasOwn: boolean): Promise<CardCopy | undefined> {
  const text = await readClipboard({ mayAsk: !hasOwn });
  const record = text.includes(COPY_MARK) ? recordOf(parse(text)) : {};
  // one from a clock that runs ahead would hide every later copy
  const isAhead = hasOwn && Number(record._ts) > now;
  const copy =
    record._marker === COPY_MARK && !isForeign(record) && !isAhead ? readCopyRecord(record, now) : undefined;
  return copy && copy.cards.length > 0 ? copy : undefined;
}

/** Once they are pasted. What somebody has copied since then stays. */
export async function clearPastedCards({ copiedAt }: CardCopy): Promise<void> {
  const stored = readCopyRecord(parse(readText(KEY)), Date.now());
  if (stored && stored.copiedAt > copiedAt) return;
  // being the newest, it hides every older copy, also where the machine's clipboard cannot be emptied
  writeJson(KEY, recordOfCopy({ cards: [], submenus: {}, copiedAt: Date.now() }, {}));
  if ((await readClipboard({ mayAsk: false })).includes(COPY_MARK)) await writeClipboard("");
  await dropLarge().catch((error) => console.warn("[CLIPBOARD] The large copy stays for now:", error));
}

/** With an account that somebody else's has replaced. */
export async function forgetCopiedCards(): Promise<void> {
  if (readText(KEY) === undefined) return;
  remove(KEY);
  await dropLarge();
}
