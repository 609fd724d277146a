/**
 * The document database as the rest of the local cloud sees it: plain records under slash-separated paths.
 * Everything is synchronous but a transaction's end: its promise resolves once the disk has the change.
 */

/** A moment as documents store it, to the microsecond. */
export class Timestamp {
  constructor(
    readonly seconds: number,
    readonly nanos: number,
  ) {}
  static fromMillis(millis: number): Timestamp {
    const seconds = Math.floor(millis / 1_000);
    return new Timestamp(seconds, Math.round((millis - seconds * 1_000) * 1_000) * 1_000);
  }
  toMillis(): number {
    return this.seconds * 1_000 + Math.floor(this.nanos / 1e6);
  }
}

/** A field's value. Whole numbers are integers to the client kit, others doubles. */
export type Value =
  null | boolean | number | string | Timestamp | Uint8Array | DocumentReference | GeoPoint | Value[] | Fields;

export interface Fields {
  [name: string]: Value;
}

export class DocumentReference {
  constructor(readonly path: string) {}
}

export class GeoPoint {
  constructor(
    readonly latitude: number,
    readonly longitude: number,
  ) {}
}

export interface StoredDocument {
  /** "branches/ZEL_MAIN/orders/abc" */
  path: string;
  fields: Fields;
  createTime: Timestamp;
  updateTime: Timestamp;
}

export type Comparison =
  "<" | "<=" | "==" | "!=" | ">=" | ">" | "array-contains" | "in" | "not-in" | "array-contains-any";

export interface Query {
  /** "branches/ZEL_MAIN/orders" */
  collection: string;
  where?: [field: string, comparison: Comparison, value: Value][];
  orderBy?: [field: string, direction: "asc" | "desc"][];
  limit?: number;
}

export interface Reader {
  get(path: string): StoredDocument | undefined;
  query(query: Query): StoredDocument[];
}

/** The moment of the commit, filled in when the transaction ends. */
export const SERVER_TIME = Symbol("server time");
/** Takes the field away. */
export const DELETE_FIELD = Symbol("delete field");

/** What a write may hold: values, and the two marks at any depth outside lists. */
export type Change = Value | typeof SERVER_TIME | typeof DELETE_FIELD | { [name: string]: Change };
export type Changes = { [name: string]: Change };

export interface Transaction extends Reader {
  /** What SERVER_TIME stands for. */
  readonly time: Timestamp;
  /** The update time of what is written: later than every one before, also when the clock was set back. */
  readonly version: Timestamp;
  /** Replaces the whole document. */
  set(path: string, fields: Changes): void;
  /** Joins the fields into the document, nested records too; makes the document when it is missing. */
  merge(path: string, fields: Changes): void;
  /** Replaces the named fields whole ("a.b" is a nested one). Throws when the document is missing. */
  update(path: string, fields: Changes): void;
  delete(path: string): void;
}

export interface DocumentChange {
  path: string;
  before: StoredDocument | undefined;
  after: StoredDocument | undefined;
}

export interface Database extends Reader {
  /** How many documents the query finds. */
  count(query: Query): number;
  /** The moment of the latest commit that reads can see. Never goes back. */
  time(): Timestamp;
  /** Now, later than every commit and every such moment before it. What is committed next is later still. */
  moment(): Timestamp;
  /** All or nothing, and one at a time. An error thrown inside leaves everything as it was. */
  transaction<T>(work: (transaction: Transaction) => T): Promise<T>;
  /** Hears each commit once it is safe on disk, in the order of the commits. */
  onCommit(listener: (changes: DocumentChange[], time: Timestamp) => void): () => void;
  close(): Promise<void>;
}
