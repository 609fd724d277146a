import { FirebaseError } from "firebase/app";
import {
  collection,
  connectFirestoreEmulator,
  type DocumentReference,
  type DocumentSnapshot,
  doc,
  documentId,
  type Firestore,
  getCount,
  getDoc,
  getDocs,
  getFirestore,
  limit,
  orderBy,
  type Query,
  query,
  runTransaction,
  Timestamp,
  type Transaction,
  where,
  writeBatch,
} from "firebase/firestore/lite";
import { messageOf, recordOf } from "../../base/text";
import { MINUTE, SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { readSettings } from "../platform/settings";
import { awaitAnswer, changeInTime } from "./branch";
import { getCloud, NO_ANSWER } from "./client";
import { fetchFromCloud } from "./line";
import { databaseAddress, localAddress, pageName } from "./local";

/**
 * Reads and changes by the part of the kit that keeps no copy. The other one compares each document with its own copy,
 * which for a large menu takes half a minute of work, and a till hears no taps meanwhile. It also does all its work in one
 * row, so that on a slow till a single document can wait there just as long.
 */

let database: Firestore | undefined;

function connect(): Firestore {
  const made = getFirestore(getCloud().app);
  const { localCloud } = readSettings();
  if (localCloud) {
    const { host, port } = databaseAddress(localAddress(), pageName(), localCloud);
    connectFirestoreEmulator(made, host, port);
  }
  endSilentRequests(made);
  return made;
}

/**
 * The kit never ends a request that nobody answers. Six of them hold all connections that a browser opens to one host, and
 * then nothing gets through any more, also when the cloud is back.
 */
function endSilentRequests(made: Firestore): void {
  const { fetch } = globalThis;
  // a till asks for print jobs every few seconds, and questions that hang in an outage must not add up. Nor do tickets wait
  // long for one about the printers. The kit takes no limit for a single question, so each is known by its text
  const limitOf = (body: unknown) => (/\bprintJobs\b|\/settings\//.test(String(body)) ? 10 * SECOND : MINUTE);
  globalThis.fetch = (address, options) =>
    fetchFromCloud(address, { ...options, signal: AbortSignal.timeout(limitOf(options?.body)) });
  // it takes the page's own way to send requests along when it is first used
  writeBatch(made);
  globalThis.fetch = fetch;
}

export interface CloudRecord {
  id: string;
  fields: Record<string, unknown>;
}

/**
 * The documents of a collection whose field lies between the two, both included. Only those are found that hold it in the
 * same form: a time, or a number.
 */
export async function readRange<Bound extends Date | number>(
  path: string,
  field: string,
  [from, to]: readonly [Bound, Bound],
): Promise<CloudRecord[]> {
  database ??= connect();
  return read(query(collection(database, path), where(field, ">=", from), where(field, "<=", to)));
}

/** So few are read rather than counted once more. */
const FEW = 100;
/** A cloud that has sent nothing for so long has fallen silent, however many answers came before. */
const SILENCE = 30 * SECOND;

/**
 * The same, but only those that are missing among the known ones. The cloud counts the range: where it has as many as are
 * known, nothing is read, and elsewhere the range is halved, so that little is read twice.
 */
export async function readMissing<Bound extends Date | number>(
  path: string,
  field: string,
  [from, to]: readonly [Bound, Bound],
  known: readonly object[],
): Promise<CloudRecord[]> {
  database ??= connect();
  const here = known.filter((fields) => isWithin((fields as CloudRecord["fields"])[field], from, to));
  const range = query(collection(database, path), where(field, ">=", from), where(field, "<=", to));
  const { count } = (await awaitAnswer(getCount(range).catch(explain), SILENCE)).data();
  if (count === here.length) return [];
  const middle = Math.floor((+from + +to) / 2);
  if (count <= FEW || middle === +from) return awaitAnswer(read(range), SILENCE);
  const between = (from instanceof Date ? new Date(middle) : middle) as Bound;
  // both halves have the middle: the cloud's times can lie between two milliseconds
  const earlier = await readMissing(path, field, [from, between], here);
  return [...earlier, ...(await readMissing(path, field, [between, to], here))];
}

/** As the cloud sees it, for which a number is no time. */
function isWithin(value: unknown, from: Date | number, to: Date | number): boolean {
  const number =
    from instanceof Date && value instanceof Timestamp
      ? value.seconds * SECOND + value.nanoseconds / 1e6
      : from instanceof Date
        ? undefined
        : value;
  return typeof number === "number" && number >= +from && number <= +to;
}

/** A list stands for any of its values. */
type Values = Readonly<Record<string, string | number | readonly string[]>>;

const having = (values: Values) =>
  Object.entries(values).map(([field, value]) => where(field, Array.isArray(value) ? "in" : "==", value));

/** So many of a range at most, or of all that have these values, the newest first. */
export async function readNewest<Bound extends Date | number>(
  path: string,
  field: string,
  { from, to, most, values = {} }: { from?: Bound; to?: Bound; most: number; values?: Values },
): Promise<CloudRecord[]> {
  database ??= connect();
  const range = [
    ...having(values),
    ...(from === undefined ? [] : [where(field, ">=", from)]),
    ...(to === undefined ? [] : [where(field, "<=", to)]),
  ];
  return read(query(collection(database, path), ...range, orderBy(field, "desc"), limit(most)));
}

/** So many documents of a collection, in the order of their ids, after this one. */
export async function readRecords(path: string, most: number, after?: string): Promise<CloudRecord[]> {
  database ??= connect();
  const rest = after === undefined ? [] : [where(documentId(), ">", after)];
  return read(query(collection(database, path), ...rest, limit(most)));
}

/** The documents of a collection that have these values. */
export async function readMatches(path: string, values: Values): Promise<CloudRecord[]> {
  database ??= connect();
  return read(query(collection(database, path), ...having(values)));
}

/** One document as the cloud has it now. */
export function readRecordAt(path: string): Promise<DocumentSnapshot> {
  return getDoc(recordAt(path)).catch(explain);
}

/** Nothing when the cloud has none. */
export async function readRecord(path: string): Promise<CloudRecord["fields"] | undefined> {
  return (await readRecordAt(path)).data();
}

/** For `changeRecords()`. */
export function recordAt(path: string): DocumentReference {
  database ??= connect();
  return doc(database, path);
}

/**
 * `changeTogether()` for what a person waits for. A window that has just opened beside others would first take its turn with
 * the device's copy, which can take seconds. Its times and marks for fields are those of this part of the kit.
 */
export function changeRecords<Answer>(
  change: (transaction: Transaction) => Promise<Answer>,
  limit?: number,
): Promise<Answer> {
  database ??= connect();
  const place = database;
  const once = (work: typeof change) => runTransaction(place, work, { maxAttempts: 1 });
  const run = async (work: typeof change): Promise<Answer> => {
    for (let tries = 1; ; tries++) {
      try {
        return await once(work);
      } catch (error) {
        if (tries === TRIES || !mayPass(error)) return explain(error);
        // an order is mostly paid in the moment in which its ticket is asked for: that is over by now
        if (tries === 1 && wasOvertaken(error)) continue;
        await delay(200 * 2 ** tries * (0.5 + Math.random()));
      }
    }
  };
  return changeInTime(change, run, limit);
}

const TRIES = 5;

/** Somebody else was faster. */
const wasOvertaken = (error: unknown) =>
  recordOf(error).code === "aborted" || /required base version/.test(messageOf(error));

/**
 * Somebody else was faster, or the request was lost. The kit itself would also send again what the cloud never takes, such
 * as a document that is too large.
 */
const mayPass = (error: unknown) => wasOvertaken(error) || recordOf(error).code === "unknown";

async function read(wanted: Query): Promise<CloudRecord[]> {
  const { docs } = await getDocs(wanted).catch(explain);
  return docs.map((document) => ({ id: document.id, fields: document.data() }));
}

function explain(error: unknown): never {
  // all that the kit says of a request that never arrived
  if (recordOf(error).code !== "unknown") throw error;
  throw new FirebaseError("unavailable", NO_ANSWER, { cause: error });
}
