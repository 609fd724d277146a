import { isRecord, recordOf } from "../../../src/base/text";
import { delay } from "../../../src/base/wait";
import type { Caller } from "../../functions/types";
import { DatabaseRefusal, permissionDenied } from "../refusal";
import type { Database, Fields, StoredDocument, Timestamp, Transaction, Value } from "../types";
import { compareTimes, editCopy, fieldAt, fieldNames, keyOf } from "../values";
import {
  listAt,
  readFieldPath,
  readFields,
  readName,
  readTime,
  readValue,
  recordAt,
  type TypedValue,
  timeText,
  typedValue,
} from "./json";

export type DocumentUse = "read" | "write" | "delete";

/** Which documents a caller may reach. A path names a document or a whole collection. */
export interface Access {
  /** `stored` is the document as it stands, if there is one. */
  mayRead(caller: Caller | undefined, path: string, stored?: Fields): boolean;
  /** `next` is the document as the write would leave it at that time, nothing when the write deletes it. */
  mayWrite(
    caller: Caller | undefined,
    path: string,
    next?: Fields,
    stored?: Fields,
    time?: Timestamp,
  ): boolean;
  /** Whether what an account may reach can depend on this document. */
  decidesAccess?(path: string): boolean;
  /** Hears of each write within its transaction, to log it there. */
  noteWrite?(caller: Caller, transaction: Transaction, path: string, next?: Fields, stored?: Fields): void;
  /** How many milliseconds later this is done, for trying out what then happens. */
  lateBy?(path: string, use: DocumentUse): number;
}

/** Waits for the latest of these documents. */
export async function awaitLate(
  { lateBy }: Access,
  uses: () => (readonly [path: string, use: DocumentUse])[],
): Promise<void> {
  const lateMs = lateBy ? Math.max(0, ...uses().map(([path, use]) => lateBy(path, use))) : 0;
  if (lateMs > 0) await delay(lateMs);
}

export interface WriteAnswer {
  commitTime: string;
  writeResults: { updateTime: string; transformResults?: TypedValue[] }[];
}

export interface CommitContext {
  database: Database;
  access: Access;
  caller: Caller;
}

const MOST_WRITES = 500;
/** So many entries of lists come or go in one request: everybody waits meanwhile. */
const MOST_ENTRIES = 1_000;

/** Carries out all writes of a batch or none. */
export async function commitWrites(
  { database, access, caller }: CommitContext,
  root: string,
  writes: unknown[],
): Promise<WriteAnswer> {
  if (writes.length > MOST_WRITES) {
    throw new DatabaseRefusal("INVALID_ARGUMENT", `A batch holds at most ${MOST_WRITES} writes.`);
  }
  const entries = writes
    .flatMap((write) => listAt(write, "updateTransforms"))
    .reduce<number>((sum, transform) => sum + sentEntries(transform).length, 0);
  if (entries > MOST_ENTRIES) {
    throw new DatabaseRefusal("INVALID_ARGUMENT", `At most ${MOST_ENTRIES} entries of lists change at once.`);
  }
  await awaitLate(access, () =>
    writes.map((write) => {
      const { update, delete: deleted, verify } = recordOf(write);
      const use = isRecord(update) ? "write" : deleted ? "delete" : "read";
      return [readName(root, isRecord(update) ? update.name : (deleted ?? verify)), use];
    }),
  );
  return await database.transaction((transaction) => {
    const deletedHere = new Set<string>();
    const writeResults = writes.map(carryOut);
    return { commitTime: timeText(transaction.version), writeResults };

    function carryOut(write: unknown): WriteAnswer["writeResults"][number] {
      const { update, delete: deleted, verify } = recordOf(write);
      const path = readName(root, isRecord(update) ? update.name : (deleted ?? verify));
      const stored = transaction.get(path);
      // before the work that a change can be
      if (!access.mayRead(caller, path, stored?.fields)) throw permissionDenied();
      const { fields, results } = isRecord(update)
        ? changedFields(root, write, stored, transaction)
        : { results: [] };
      if (!verify && !access.mayWrite(caller, path, fields, stored?.fields, transaction.time)) {
        throw permissionDenied();
      }
      const condition = recordAt(write, "currentDocument");
      if (condition.exists === true && deletedHere.has(path)) {
        throw new DatabaseRefusal("INVALID_ARGUMENT", `The same batch deletes ${path} before.`);
      }
      checkCondition(`${root}/${path}`, condition, stored);
      if (fields) {
        transaction.set(path, fields);
        deletedHere.delete(path);
      } else if (deleted) {
        transaction.delete(path);
        deletedHere.add(path);
      }
      if (!verify) access.noteWrite?.(caller, transaction, path, fields, stored?.fields);
      // a write that changed nothing has the document's old time: the kit waits until it hears of a newer one
      const { updateTime = transaction.version } = transaction.get(path) ?? {};
      return {
        updateTime: timeText(updateTime),
        ...(results.length > 0 && { transformResults: results.map((value) => typedValue(root, value)) }),
      };
    }
  });
}

/** The document as the write leaves it, and the value that each of its transforms gave. */
function changedFields(
  root: string,
  write: unknown,
  stored: StoredDocument | undefined,
  { time }: Transaction,
): { fields: Fields; results: Value[] } {
  const given = readFields(root, recordAt(write, "update"));
  const mask = isRecord(write) && write.updateMask;
  const edited = editCopy(mask ? (stored?.fields ?? {}) : given);
  for (const path of listAt(mask, "fieldPaths")) {
    const names = fieldNames(readFieldPath(path));
    edited.set(names, fieldAt(given, names));
  }
  const changed = new Set<string>();
  const results = listAt(write, "updateTransforms").map((transform) => {
    const names = fieldNames(readFieldPath((transform as TypedValue).fieldPath));
    // a long list would be read through each time
    if (changed.has(names.join("\n"))) {
      throw new DatabaseRefusal("INVALID_ARGUMENT", `One write changes ${names.join(".")} twice.`);
    }
    changed.add(names.join("\n"));
    const { value, result } = transformed(root, transform as TypedValue, fieldAt(edited.fields, names), time);
    edited.set(names, value);
    return result;
  });
  return { fields: edited.fields, results };
}

/** What a transform adds to a list or takes out of it. */
function sentEntries(transform: unknown): unknown[] {
  const { appendMissingElements, removeAllFromArray } = recordOf(transform);
  return listAt(appendMissingElements ?? removeAllFromArray, "values");
}

function transformed(
  root: string,
  transform: TypedValue,
  current: Value | undefined,
  time: Timestamp,
): { value: Value; result: Value } {
  const { setToServerValue, increment, appendMissingElements, removeAllFromArray } = transform;
  if (setToServerValue === "REQUEST_TIME") return { value: time, result: time };
  if (increment) {
    const sum = Number(readValue(root, increment)) + (typeof current === "number" ? current : 0);
    return { value: sum, result: sum };
  }
  if (!appendMissingElements && !removeAllFromArray)
    throw new DatabaseRefusal("UNIMPLEMENTED", "This change is not served here.");
  const list = Array.isArray(current) ? current : [];
  const sent = new Map(
    sentEntries(transform).map((entry) => {
      const value = readValue(root, entry);
      return [keyOf(value), value] as const;
    }),
  );
  // the client works a list's new value out by itself
  if (removeAllFromArray) return { value: list.filter((entry) => !sent.has(keyOf(entry))), result: null };
  for (const entry of list) sent.delete(keyOf(entry));
  return { value: [...list, ...sent.values()], result: null };
}

function checkCondition(
  name: string,
  { exists, updateTime }: Record<string, unknown>,
  stored: StoredDocument | undefined,
): void {
  if (exists === true && !stored) throw new DatabaseRefusal("NOT_FOUND", `No document to update: ${name}`);
  if (exists === false && stored) {
    throw new DatabaseRefusal("ALREADY_EXISTS", `Document already exists: ${name}`);
  }
  if (updateTime && (!stored || compareTimes(stored.updateTime, readTime(updateTime)) !== 0)) {
    throw new DatabaseRefusal("FAILED_PRECONDITION", `The document was changed meanwhile: ${name}`);
  }
}
