/**
 * Stands for the cloud's client kit on a device's screens. It offers what they use of it, behaves as it does
 * without the network too, and leaves the rest to the device's `connection`.
 */
import type { CallOutcome, Connection, Found, KitQuery } from "./connection";
import { type KitWrite, ROOT, type SetOptions, setting, updating, updatingAt } from "./writes";

export { deleteField, FieldPath, increment, serverTimestamp } from "./writes";

declare const connection: Connection;
/** Whose sign-in the device has kept. */
declare const account: string;

export class FirebaseError extends Error {
  override name = "FirebaseError";
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

export class Timestamp {
  constructor(
    readonly seconds: number,
    readonly nanoseconds: number,
  ) {}
  /**
   * Rounds the seconds down, so that the nanoseconds are never negative: -1 ms becomes second -1
   * and 999_000_000 ns, which toMillis turns back into -1.
   */
  static fromMillis(millis: number): Timestamp {
    const seconds = Math.floor(millis / 1_000);
    return new Timestamp(seconds, (millis - seconds * 1_000) * 1e6);
  }
  toMillis(): number {
    return this.seconds * 1_000 + Math.floor(this.nanoseconds / 1e6);
  }
}

export const getApps = () => [];
export const initializeApp = () => ({});
export const onLog = () => {};
export const initializeAuth = () => ({ currentUser: { uid: account }, authStateReady: async () => {} });
export const initializeFirestore = () => ({});
/**
 * Has neither path nor collection, so pathOf begins at the root with the names it is given.
 */
export const getFirestore = () => ({});
/** Only made, so that the kit begins. */
export const writeBatch = () => ({});
export const getFunctions = () => ({});
export const indexedDBLocalPersistence = class {};

const HOUR = 3_600_000;

export const onAuthStateChanged = () => () => {};

/** The sign-in's token has just come. It names the cloud's time, and the kit notes when it came by the device's. */
export function onIdTokenChanged(_: object, hear: (user: object) => void): void {
  // The two expiry times differ by as much as the clocks do: on a device five minutes slow, the
  // token's own lies five minutes after the one in stsTokenManager. The UTC text has no
  // milliseconds, so up to 999 of them are lost.
  const issuedAt = connection.time();
  const [issuedAtTime, expirationTime] = [issuedAt, issuedAt + HOUR].map((time) =>
    new Date(time).toUTCString(),
  );
  const stsTokenManager = { expirationTime: Date.now() + HOUR };
  hear({
    getIdTokenResult: async () => ({ issuedAtTime, expirationTime }),
    toJSON: () => ({ stsTokenManager }),
  });
}

/**
 * Request and answer pass through JSON, so the two sides share no objects and fields that are
 * undefined disappear. A refusal becomes an error whose code has "functions/" in front, unlike
 * those of reads and writes.
 */
export const httpsCallable = (_: object, name: string) => async (request: object) => {
  const outcome = await connection.call(name, JSON.stringify(request));
  if ("answer" in outcome) return { data: JSON.parse(outcome.answer) };
  const { code, message } = outcome.refusal;
  throw new FirebaseError(`functions/${code}`, message);
};

type Clause = Partial<KitQuery>;

interface Place {
  path?: string;
  collection?: string;
}

/** Names one document, and finds it like a query. */
interface Reference extends KitQuery {
  path: string;
  id: string;
  parent: KitQuery;
}

/**
 * Prefers the path, because a reference has a collection too, and that is only its parent's.
 */
const pathOf = (within: Place, names: string[]) =>
  [within.path ?? within.collection, ...names].filter(Boolean).join("/");
export const collection = (within: Place, ...names: string[]): KitQuery & { path: string } => {
  const path = pathOf(within, names);
  return { path, collection: path };
};
/**
 * Splits at the last slash: "branches/b/devices/till" lies in the collection "branches/b/devices"
 * and has the id "till".
 */
export const doc = (within: Place, ...names: string[]): Reference => {
  const path = pathOf(within, names);
  const end = path.lastIndexOf("/");
  const parent = { collection: path.slice(0, end) };
  return { path, ...parent, id: path.slice(end + 1), parent };
};
export const where = (...condition: NonNullable<KitQuery["where"]>[number]): Clause => ({
  where: [condition],
});
export const documentId = () => "__name__";
export const orderBy = (field: string, direction: "asc" | "desc" = "asc"): Clause => ({
  orderBy: [[field, direction]],
});
export const limit = (count: number): Clause => ({ limit: count });

/**
 * Conditions add up, while a later order or limit replaces the earlier one. Object.assign alone
 * would keep only the last clause's conditions, so they are gathered again at the end.
 */
export const query = (from: KitQuery, ...clauses: Clause[]): KitQuery =>
  Object.assign({}, from, ...clauses, { where: [from, ...clauses].flatMap(({ where = [] }) => where) });

export async function getDocsFromServer(find: KitQuery) {
  // An empty list is an answer too: only a read without any answer counts as unavailable.
  const found = await connection.read(find);
  if (!found) throw new FirebaseError("unavailable", "Failed to get documents from server.");
  return { docs: found.map((document) => toDocument(find, document)) };
}

export const getDocs = getDocsFromServer;

export async function getCount(find: KitQuery) {
  const count = (await getDocsFromServer(find)).docs.length;
  return { data: () => ({ count }) };
}

export async function getDocFromServer(reference: Reference) {
  return (await getDocsFromServer(reference)).docs[0] ?? toDocument(reference);
}

/** Both parts of the kit: the one without a copy asks the cloud as well. */
export const getDoc = getDocFromServer;

type Hear = (result: object) => void;

/** With options it also hears when nothing has changed but whether the cloud itself says so. */
export function onSnapshot(
  find: KitQuery | Reference,
  ...given: [Hear, ...unknown[]] | [object, Hear]
): () => void {
  // The options come before the listener, so an object in first place means that there are some.
  const hearsAll = typeof given[0] === "object";
  const hear = (hearsAll ? given[1] : given[0]) as Hear;
  let isFirst = true;
  return connection.listen(find, ({ found, changes, ...metadata }) => {
    const docs = found.map((document) => toDocument(find, document));
    // The first result is passed on even without changes, or a screen would wait forever on an
    // empty collection.
    if (changes.length > 0 || isFirst || hearsAll) {
      // Only a reference has an id of its own, and its listener gets a single document, which may
      // be one that doesn't exist.
      if ("id" in find) hear({ ...(docs[0] ?? toDocument(find)), metadata });
      else {
        const docChanges = () =>
          changes.map(({ type, document }) => ({ type, doc: toDocument(find, document) }));
        hear({ docs, empty: found.length === 0, metadata, docChanges });
      }
    }
    isFirst = false;
  });
}

/** Ends when the cloud has it, which without a connection is later. */
async function write(...writes: KitWrite[]): Promise<void> {
  check(await connection.write(writes));
}

function check(outcome: CallOutcome): void {
  if ("refusal" in outcome) throw new FirebaseError(outcome.refusal.code, outcome.refusal.message);
}

export const setDoc = ({ path }: Reference, data: object, options?: SetOptions) =>
  write(setting(path, data, options));
export const updateDoc = ({ path }: Reference, data: object) => write(updating(path, data));
export const waitForPendingWrites = () => connection.waitForWrites();

const TRIES = 5;
const PASSING = ["unavailable", "aborted", "failed-precondition", "already-exists"];

/** Tries again when somebody else was faster, or the connection broke. */
export async function runTransaction<Answer>(
  _: object,
  work: (transaction: Transaction) => Promise<Answer>,
): Promise<Answer> {
  // Each try begins with a new transaction, which forgets what the last one read and collected.
  // The work may therefore run up to five times, and anything it does besides reading and writing
  // here is repeated.
  for (let tried = 1; ; tried++) {
    try {
      const transaction = new Transaction();
      const answer = await work(transaction);
      check(await connection.commit(transaction.listWrites()));
      return answer;
    } catch (error) {
      // Errors that the work throws itself end it at once, as do codes that another try wouldn't
      // change. The fifth failure goes to the caller.
      if (!(error instanceof FirebaseError && PASSING.includes(error.code)) || tried === TRIES) throw error;
      // Waits a random time, so that two devices that got in each other's way don't meet again in
      // step. The upper bound grows from 1.5 seconds after the first try to about 5 after the
      // fourth.
      await new Promise((resolve) => setTimeout(resolve, 1_000 * 1.5 ** tried * Math.random()));
    }
  }
}

/**
 * Reads go to the cloud at once, while writes are only collected until runTransaction commits
 * them. A read therefore doesn't show what the same transaction has set before.
 */
class Transaction {
  /** As they were read. */
  private readonly conditions = new Map<string, object>();
  private readonly writes = new Map<string, KitWrite>();

  async get(reference: Reference) {
    const found = await connection.read(reference);
    if (!found) throw new FirebaseError("unavailable", "The cloud cannot be reached.");
    const [document] = found;
    // A document that was missing is a condition as well: the commit must fail if somebody has
    // created it since.
    this.conditions.set(reference.path, document ? { updateTime: document.version } : { exists: false });
    return toDocument(reference, document);
  }
  set({ path }: Reference, data: object, options?: SetOptions): void {
    this.writes.set(path, setting(path, data, options));
  }
  update({ path }: Reference, ...changes: [object] | [object, ...unknown[]]): void {
    // A single argument is an object of fields. With more of them the whole list goes to
    // updatingAt.
    const write = changes.length === 1 ? updating(path, changes[0]) : updatingAt(path, changes);
    this.writes.set(path, write);
  }
  delete({ path }: Reference): void {
    this.writes.set(path, { delete: `${ROOT}/${path}` });
  }
  /** What was only read must not have changed either. */
  listWrites(): KitWrite[] {
    // With A and B read and B and C written, this gives a check of A and the write of B, both
    // bound to what was read, and C follows without such a condition. The condition is spread
    // last, so it replaces one that the write brought along.
    const read = [...this.conditions].map(([path, currentDocument]) => ({
      ...(this.writes.get(path) ?? { verify: `${ROOT}/${path}` }),
      currentDocument,
    }));
    return [...read, ...[...this.writes].flatMap(([path, own]) => (this.conditions.has(path) ? [] : [own]))];
  }
}

/** Without `found` the one that the cloud does not have. */
function toDocument(from: KitQuery, found?: Found) {
  const { fields } = found ?? {};
  const id = found?.id ?? from.id ?? "";
  // Converts anew at each call, so a caller that changes the result doesn't change what the next
  // one gets. It stays undefined for a missing document.
  const data = () => fields && (toKit(fields) as Record<string, unknown>);
  return {
    id,
    ref: doc({ collection: from.collection }, id),
    exists: () => fields !== undefined,
    data,
    get: (name: string) => data()?.[name],
  };
}

/**
 * Goes down through lists and maps, since times can lie at any depth. A time is told by its nanos
 * and must be caught before the last line, which would make a plain object of it without toMillis.
 */
function toKit(value: unknown): unknown {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return value.map(toKit);
  if ("nanos" in value) {
    const { seconds, nanos } = value as unknown as { seconds: number; nanos: number };
    return new Timestamp(seconds, nanos);
  }
  return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, toKit(field)]));
}
