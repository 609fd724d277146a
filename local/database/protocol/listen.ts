import { randomBytes } from "node:crypto";
import { isRecord, recordOf } from "../../../src/base/text";
import { delay } from "../../../src/base/wait";
import { KEYS } from "../../auth/secrets";
import type { Caller } from "../../functions/types";
import { matches, type ReadyQuery, readyQuery } from "../queries";
import { DatabaseRefusal, errorOf, permissionDenied } from "../refusal";
import { noteMissingIndex } from "../store/indexes";
import { packTime } from "../store/packing";
import { splitPath } from "../store/store";
import type { Database, Query, StoredDocument, Timestamp } from "../types";
import { compareTimes } from "../values";
import type { Channel, Stream } from "./channel";
import { documentText, listAt, readName, recordAt, timeText } from "./json";
import { readQuery } from "./queries";
import type { Access } from "./writes";

/** A document or a query that a screen follows. The client names it by a number. */
interface Target {
  id: number;
  follower: Follower;
  /** The document, or the collection of the query. */
  path: string;
  query?: Query & { ready: ReadyQuery };
  /** What a query with a limit has shown: a document that leaves it makes room for one that did not change. */
  shown?: Map<string, StoredDocument>;
}

interface Follower {
  channel: Channel;
  /** Fails when the sign-in has ended. */
  findCaller(): Caller | undefined;
  caller?: Caller | undefined;
  /** The database's name on the wire. */
  root: string;
  targets: Map<number, Target>;
  hasFailed?: boolean;
  /** Targets that are held back, by their ids. */
  late: Set<number>;
}

/** How a screen sees a document now: which of its targets have it, which have lost it. */
interface Sight {
  document: StoredDocument | undefined;
  having: number[];
  losing: number[];
}

/** By path. */
type Sights = Map<string, Sight>;

/** Somebody has put an older copy of the data back, as a screen has shown that knows of later changes. */
type PutBack = {
  /** The copy's last change. */
  last: Timestamp;
  /** What the copy has counts as changed then. */
  at: Timestamp;
};

const PUT_BACK = `${KEYS}/putBack`;

/** A client that missed no more than this many changes gets just these when it is back. */
const REMEMBERED = 20_000;

/** Follows documents and queries for all screens. A commit costs what it changed, not all that is followed. */
export function createListeners(
  database: Database,
  access: Access,
): (channel: Channel, caller: () => Caller | undefined) => Stream {
  const followers = new Set<Follower>();
  /** By the path of the document or collection. */
  const followed = new Map<string, Set<Target>>();
  /** Tells the tokens of this run from older ones, whose changes nobody remembers. */
  const run = randomBytes(6).toString("base64url");
  /** The paths of the latest changes, and how many were there before them. */
  const recent: string[] = [];
  let forgotten = 0;
  /** The last change before this run. */
  const begin = database.time();
  let putBack = database.get(PUT_BACK)?.fields as PutBack | undefined;

  database.onCommit((changes) => {
    for (const { path } of changes) recent.push(path);
    if (recent.length > REMEMBERED) forgotten += recent.splice(0, recent.length - REMEMBERED / 2).length;
    if (changes.some(({ path }) => access.decidesAccess?.(path))) {
      for (const follower of followers) attempt(follower, () => checkAgain(follower));
    }
    const seen = new Map<Follower, Sights>();
    const limited = new Set<Target>();
    for (const { path, before, after } of changes) {
      for (const target of [...(followed.get(path) ?? []), ...(followed.get(splitPath(path)[0]) ?? [])]) {
        attempt(target.follower, () => {
          const has = isIn(target, after);
          if (!has && !isIn(target, before)) return;
          if (target.shown) limited.add(target);
          else look(sightsOf(seen, target), target, path, has || target.query ? after : undefined, has);
        });
      }
    }
    for (const target of limited) attempt(target.follower, () => readAgain(target, sightsOf(seen, target)));
    for (const [follower, sights] of seen) attempt(follower, () => tell(follower, sights));
  });

  /** A screen whose query fails starts anew; all others hear of the change all the same. */
  function attempt(follower: Follower, work: () => void): void {
    if (follower.hasFailed) return;
    try {
      work();
    } catch (error) {
      follower.hasFailed = true;
      follower.channel.fail(error);
    }
  }

  /** Ends the queries of an account that is gone, or no longer belongs to the restaurant. */
  function checkAgain(follower: Follower): void {
    follower.caller = follower.findCaller();
    for (const { id, path } of follower.targets.values()) {
      if (mayFollow(follower, path)) continue;
      removeTarget(follower, id);
      refuse(follower, id, permissionDenied());
    }
  }

  function mayFollow({ caller }: Follower, path: string): boolean {
    return caller !== undefined && access.mayRead(caller, path, database.get(path)?.fields);
  }

  function refuse({ channel }: Follower, id: number, reason: DatabaseRefusal): void {
    channel.send([targetText("REMOVE", [id], { cause: errorOf(reason) })]);
  }

  function isIn({ query, follower }: Target, document: StoredDocument | undefined): boolean {
    if (!document) return false;
    return query
      ? matches(query.ready, document)
      : access.mayRead(follower.caller, document.path, document.fields);
  }

  /** Finds what entered and left a query with a limit. */
  function readAgain(target: Target, sights: Sights): void {
    const shown = byPath(database.query(target.query!));
    for (const [path, document] of shown) {
      const old = target.shown?.get(path);
      if (!old || compareTimes(old.updateTime, document.updateTime) !== 0) {
        look(sights, target, path, document, true);
      }
    }
    for (const path of target.shown?.keys() ?? []) {
      if (!shown.has(path)) look(sights, target, path, database.get(path), false);
    }
    target.shown = shown;
  }

  function tell(follower: Follower, sights: Sights): void {
    if (sights.size === 0) return;
    const touched = new Set([...sights.values()].flatMap(({ having, losing }) => [...having, ...losing]));
    follower.channel.send([
      ...sightTexts(follower.root, sights),
      targetText("NO_CHANGE", [...touched], { resumeToken: resumeToken() }),
      snapshotText(),
    ]);
  }

  function sightTexts(root: string, sights: Sights): string[] {
    return Array.from(sights, ([path, { document, having, losing }]) => {
      if (!document) {
        const gone = {
          document: `${root}/${path}`,
          readTime: timeText(database.time()),
          removedTargetIds: losing,
        };
        return JSON.stringify({ documentDelete: gone });
      }
      const ids = `"targetIds":[${having}],"removedTargetIds":[${losing}]`;
      return `{"documentChange":{"document":${documentText(root, asNews(document))},${ids}}}`;
    });
  }

  /** A client takes no document that seems older than what it has of it. */
  function asNews(document: StoredDocument): StoredDocument {
    if (!putBack || compareTimes(document.updateTime, putBack.last) > 0) return document;
    return { ...document, updateTime: putBack.at };
  }

  /** Stored, as other screens may have been off, and come back after a further start. */
  function notePutBack(): void {
    if (putBack && compareTimes(putBack.last, begin) === 0) return;
    const found = { last: begin, at: database.moment() };
    putBack = found;
    database.transaction((transaction) => transaction.set(PUT_BACK, found)).catch(console.error);
  }

  /**
   * Ends what belongs together. Without a time the client makes no snapshot, with an older one neither. The windows of a
   * device share one connection, and each looks in their common copy only for what came later than what it knows.
   */
  function snapshotText(): string {
    return JSON.stringify({ targetChange: { readTime: timeText(database.moment()) } });
  }

  function resumeToken(): string {
    const known = [run, forgotten + recent.length, microsOf(database.time())];
    return Buffer.from(known.join(" ")).toString("base64");
  }

  const readToken = (token: unknown) => Buffer.from(String(token), "base64").toString().split(" ");

  /** The paths that changed since the client got the token; nothing when that is not known any more. */
  function changedSince(token: unknown): Set<string> | undefined {
    const [itsRun, position] = readToken(token);
    const known = itsRun === run && Number(position) >= forgotten;
    return known ? new Set(recent.slice(Number(position) - forgotten)) : undefined;
  }

  function follow(target: Target, { resumeToken: token, readTime }: Record<string, unknown>): void {
    const { id, follower, path, query } = target;
    const sights: Sights = new Map();
    const [itsRun, , lastChange] = readToken(token);
    if (itsRun !== run && Number(lastChange) > microsOf(begin)) notePutBack();
    // one document is sent anew: a client that has lost it would take it for deleted
    const missed = token && query && !target.shown ? changedSince(token) : undefined;
    if (missed) {
      for (const changed of missed) {
        if (splitPath(changed)[0] !== path) continue;
        const document = database.get(changed);
        look(sights, target, changed, document, isIn(target, document));
      }
    } else if (query) {
      const documents = database.query(query);
      for (const document of documents) look(sights, target, document.path, document, true);
      if (target.shown) target.shown = byPath(documents);
    } else {
      const document = database.get(path);
      look(sights, target, path, document, document !== undefined);
    }
    const forgetsAll = (token ?? readTime) !== undefined && !missed;
    // a client that has another number of them asks for all
    const filter = missed && query && { targetId: id, count: database.query(query).length };
    follower.channel.send([
      targetText("ADD", [id]),
      ...(forgetsAll ? [targetText("RESET", [id])] : []),
      ...sightTexts(follower.root, sights),
      ...(filter ? [JSON.stringify({ filter })] : []),
      targetText("CURRENT", [id], { resumeToken: resumeToken(), readTime: timeText(database.time()) }),
      snapshotText(),
    ]);
  }

  function addTarget(follower: Follower, wanted: Record<string, unknown>, wasLate = false): void {
    const id = Number(wanted.targetId);
    follower.caller = follower.findCaller();
    try {
      if (!follower.caller) throw permissionDenied();
      const target = { id, follower, ...readTarget(follower.root, wanted) };
      const lateMs = wasLate ? 0 : (access.lateBy?.(target.path, "read") ?? 0);
      if (lateMs > 0) return void addLate(target, wanted, lateMs);
      if (!mayFollow(follower, target.path)) throw permissionDenied();
      if (target.query) noteMissingIndex(target.query.ready);
      removeTarget(follower, id);
      follower.targets.set(id, target);
      if (!followed.has(target.path)) followed.set(target.path, new Set());
      followed.get(target.path)!.add(target);
      follow(target, wanted);
    } catch (error) {
      if (!(error instanceof DatabaseRefusal)) throw error;
      refuse(follower, id, error);
    }
  }

  /** Everything else on the screen goes on meanwhile. */
  async function addLate(
    { id, follower }: Target,
    wanted: Record<string, unknown>,
    lateMs: number,
  ): Promise<void> {
    follower.late.add(id);
    await delay(lateMs);
    if (follower.late.has(id)) attempt(follower, () => addTarget(follower, wanted, true));
  }

  function removeTarget(follower: Follower, id: number): void {
    follower.late.delete(id);
    const target = follower.targets.get(id);
    if (!target) return;
    follower.targets.delete(id);
    const others = followed.get(target.path);
    others?.delete(target);
    if (others?.size === 0) followed.delete(target.path);
  }

  return (channel, findCaller) => {
    const follower: Follower = { channel, findCaller, root: "", targets: new Map(), late: new Set() };
    followers.add(follower);
    return {
      receive(message) {
        if (!isRecord(message)) return;
        follower.root = `${message.database}/documents`;
        if (isRecord(message.addTarget)) addTarget(follower, message.addTarget);
        if (typeof message.removeTarget === "number") {
          removeTarget(follower, message.removeTarget);
          channel.send([targetText("REMOVE", [message.removeTarget])]);
        }
      },
      close() {
        followers.delete(follower);
        follower.late.clear();
        for (const id of [...follower.targets.keys()]) removeTarget(follower, id);
      },
    };
  };
}

function readTarget(root: string, wanted: Record<string, unknown>): Pick<Target, "path" | "query" | "shown"> {
  const [name] = listAt(wanted.documents, "documents");
  if (name) return { path: readName(root, name) };
  const { parent, structuredQuery } = recordAt(wanted, "query");
  const query = readQuery(root, parent, recordOf(structuredQuery));
  return {
    path: query.collection,
    query: { ...query, ready: readyQuery(query) },
    ...(query.limit === undefined ? {} : { shown: new Map() }),
  };
}

const microsOf = (time: Timestamp) => Number(packTime(time));

function byPath(documents: StoredDocument[]): Map<string, StoredDocument> {
  return new Map(documents.map((document) => [document.path, document]));
}

function sightsOf(seen: Map<Follower, Sights>, { follower }: Target): Sights {
  const sights = seen.get(follower) ?? new Map();
  seen.set(follower, sights);
  return sights;
}

function look(
  sights: Sights,
  { id }: Target,
  path: string,
  document: StoredDocument | undefined,
  has: boolean,
): void {
  const sight = sights.get(path) ?? { document, having: [], losing: [] };
  // one of the screen's targets may be allowed to see what another is not
  sight.document ??= document;
  sights.set(path, sight);
  (has ? sight.having : sight.losing).push(id);
}

type TargetState = "NO_CHANGE" | "ADD" | "REMOVE" | "CURRENT" | "RESET";

function targetText(state: TargetState, targetIds: number[], more: object = {}): string {
  return JSON.stringify({ targetChange: { targetChangeType: state, targetIds, ...more } });
}
