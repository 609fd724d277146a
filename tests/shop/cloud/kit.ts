/**
 * Stands for the cloud's client kit on a device's screens. It offers what they use of it, behaves as it does
 * without the network too, and leaves the rest to the device's `connection`.
 */
import type { Connection, Found, KitQuery } from "./connection";

declare const connection: Connection;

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
export const initializeAuth = () => ({});
export const initializeFirestore = () => ({});
export const getFunctions = () => ({});
export const indexedDBLocalPersistence = class {};

const HOUR = 3_600_000;

/** The sign-in's token has just come. It names the cloud's time, and the kit notes when it came by the device's. */
export function onIdTokenChanged(_: object, hear: (user: object) => void): void {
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

const pathOf = (within: Place, names: string[]) =>
  [within.path ?? within.collection, ...names].filter(Boolean).join("/");
export const collection = (within: Place, ...names: string[]): KitQuery => ({
  collection: pathOf(within, names),
});
export const doc = (within: Place, ...names: string[]): { path: string } => ({ path: pathOf(within, names) });
export const where = (...condition: NonNullable<KitQuery["where"]>[number]): Clause => ({
  where: [condition],
});
export const orderBy = (field: string, direction: "asc" | "desc" = "asc"): Clause => ({
  orderBy: [[field, direction]],
});
export const limit = (count: number): Clause => ({ limit: count });

export const query = (from: KitQuery, ...clauses: Clause[]): KitQuery =>
  Object.assign({}, from, ...clauses, { where: clauses.flatMap((clause) => clause.where ?? []) });

export async function getDocsFromServer(find: KitQuery) {
  const found = await connection.read(find);
  if (!found) throw new FirebaseError("unavailable", "Failed to get documents from server.");
  return { docs: found.map(toDocument) };
}

export async function getDocFromServer({ path }: { path: string }) {
  const [, parent = "", id] = /^(.+)\/([^/]+)$/.exec(path) ?? [];
  const [found] = (await getDocsFromServer({ collection: parent, id })).docs;
  return { data: () => found?.data(), exists: () => found !== undefined };
}

type Hear = (result: object) => void;

/** With options it also hears when nothing has changed but whether the cloud itself says so. */
export function onSnapshot(find: KitQuery, ...given: [Hear, ...unknown[]] | [object, Hear]): () => void {
  const hearsAll = typeof given[0] === "object";
  const hear = (hearsAll ? given[1] : given[0]) as Hear;
  let isFirst = true;
  return connection.listen(find, ({ found, changes, fromCache }) => {
    if (changes.length > 0 || isFirst || hearsAll) {
      hear({
        docs: found.map(toDocument),
        empty: found.length === 0,
        metadata: { fromCache },
        docChanges: () => changes.map(({ type, document }) => ({ type, doc: toDocument(document) })),
      });
    }
    isFirst = false;
  });
}

function toDocument({ id, fields }: Found) {
  return { id, data: () => toKit(fields) };
}

function toKit(value: unknown): unknown {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return value.map(toKit);
  if ("nanos" in value) {
    const { seconds, nanos } = value as unknown as { seconds: number; nanos: number };
    return new Timestamp(seconds, nanos);
  }
  return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, toKit(field)]));
}
