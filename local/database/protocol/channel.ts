import { randomBytes } from "node:crypto";
import type { ServerResponse } from "node:http";
import { type Call, LONGEST_OF_STRANGERS, readJson, TooLong } from "../../http";
import { errorOf } from "../refusal";

/**
 * The live connection of the client kit: messages both ways over plain requests. What the client sends comes in
 * requests of its own; what it hears comes in the answer to one that is held open, the back channel. A message
 * stays here until the client says that it has it, so a back channel may break at any time.
 */
export interface Channel {
  /** Messages as JSON text. */
  send(messages: string[]): void;
  /** Ends the stream. */
  fail(error: unknown): void;
}

/** What goes on over a channel. A failure ends it: the client starts anew and sends again what had no answer. */
export interface Stream {
  /** Called with one message after the other, in their order. */
  receive(message: unknown): Promise<void> | void;
  close(): void;
}

interface Session {
  id: string;
  /** Whoever opened it was signed in. */
  isTrusted: boolean;
  /** Gone after a failure. */
  stream: Stream | undefined;
  /** Messages that the client has not confirmed. */
  outgoing: { id: number; text: string }[];
  lastId: number;
  /** How many messages have come. The client sends some again when the answer got lost. */
  received: number;
  work: Promise<void>;
  back: BackChannel | undefined;
  /** When the client last took something up. */
  active: number;
}

interface BackChannel {
  response: ServerResponse;
  /** The answer ends with the first messages, for networks that hold back an unfinished answer. */
  single: boolean;
  /** The last message written to it. */
  sent: number;
  size: number;
}

/** The client takes a back channel for broken after one and a half times this silence. */
const SILENCE_MS = 30_000;
const CHECK_MS = 10_000;
/** A client that takes nothing up for this long has gone. It catches up when it is back. */
const GONE_MS = 60_000;
/** An answer ends after about this many characters: the client confirms only when it asks anew. */
const LONGEST_ANSWER = 1_000_000;

/** Messages of somebody who is not signed in: each costs the time of all others, and none is granted anything. */
const MOST_OF_STRANGERS = 100;

/** Nobody is signed in before his first request is read, in which the kit sends up to 1,000 messages. */
const LONGEST_FIRST = 256 * 1024;
const MOST_FIELDS = 1_100;

async function readForm(call: Call, session: Session | undefined): Promise<URLSearchParams> {
  if (call.request.method !== "POST") return new URLSearchParams();
  if (session?.isTrusted) return new URLSearchParams(await call.text());
  const text = await call.text(LONGEST_FIRST);
  if (text.split("&", MOST_FIELDS + 1).length > MOST_FIELDS)
    throw new TooLong("The request has too many fields.");
  return new URLSearchParams(text);
}

/** Answers the requests of all channels. `open` is given the client's sign-in, if there is one. */
export function createChannels(
  open: (call: Call, channel: Channel, token: string | undefined) => Stream,
  isSignedIn: (token: string | undefined) => boolean,
): (call: Call) => Promise<void> {
  const sessions = new Map<string, Session>();

  const timer = setInterval(() => {
    for (const session of sessions.values()) {
      const quiet = performance.now() - session.active;
      if (quiet > GONE_MS) {
        end(session);
        session.back?.response.destroy();
      } else if (quiet > SILENCE_MS - CHECK_MS && session.back) send(session, ['"noop"']);
    }
  }, CHECK_MS);
  timer.unref();

  function end(session: Session): void {
    sessions.delete(session.id);
    session.stream?.close();
    session.back?.response.end();
  }

  function send(session: Session, texts: string[]): void {
    for (const text of texts) session.outgoing.push({ id: ++session.lastId, text });
    write(session);
  }

  function write(session: Session): void {
    const { back, outgoing } = session;
    if (!back || back.response.writableEnded || back.response.writableNeedDrain) return;
    const messages: string[] = [];
    for (const { id, text } of outgoing) {
      if (id <= back.sent || back.size > LONGEST_ANSWER) continue;
      messages.push(`[${id},[${text}]]`);
      back.sent = id;
      back.size += text.length;
    }
    if (messages.length === 0) return;
    session.active = performance.now();
    back.response.write(chunk(`[${messages.join()}]`));
    if (back.single || back.size > LONGEST_ANSWER) back.response.end();
  }

  function start(call: Call, form: URLSearchParams): void {
    const token = readToken(form);
    const session: Session = {
      id: randomBytes(16).toString("base64url"),
      isTrusted: isSignedIn(token),
      stream: undefined,
      outgoing: [],
      lastId: 0,
      received: 0,
      work: Promise.resolve(),
      back: undefined,
      active: performance.now(),
    };
    const channel: Channel = {
      send: (texts) => send(session, texts),
      fail: (error) => fail(session, error),
    };
    session.stream = open(call, channel, token);
    sessions.set(session.id, session);
    call.response.end(chunk(JSON.stringify([[0, ["c", session.id, "", 8, 12, SILENCE_MS]]])));
    receive(session, form);
  }

  function receive(session: Session, form: URLSearchParams): void {
    const first = Number(form.get("ofs")) || 0;
    // by what is there: anybody in the network can send a `count` that would keep this loop busy for ever
    for (const [name, text] of form) {
      const [, at] = /^req(\d+)___data__$/.exec(name) ?? [];
      if (at === undefined || first + Number(at) < session.received) continue;
      const isTooMuch = session.received >= MOST_OF_STRANGERS || text.length > LONGEST_OF_STRANGERS;
      if (!session.isTrusted && isTooMuch) return;
      session.received = first + Number(at) + 1;
      session.work = session.work.then(() => carryOut(session, text));
    }
  }

  async function carryOut(session: Session, text: string): Promise<void> {
    try {
      await session.stream?.receive(readJson(text));
    } catch (error) {
      fail(session, error);
    }
  }

  function fail(session: Session, error: unknown): void {
    session.stream?.close();
    session.stream = undefined;
    send(session, [JSON.stringify({ error: errorOf(error) })]);
  }

  /** The client opens its back channel, or opens it again. */
  function attach(session: Session, { url, response }: Call): void {
    session.back?.response.destroy();
    const single = url.searchParams.get("CI") === "1";
    const back: BackChannel = { response, single, sent: confirm(session, url), size: 0 };
    session.back = back;
    session.active = performance.now();
    response.on("drain", () => write(session));
    response.on("close", () => {
      if (session.back === back) session.back = undefined;
    });
    // something at once shows the client that the network lets an unfinished answer pass
    if (!single && session.outgoing.length === 0) send(session, ['"noop"']);
    else write(session);
  }

  return async function answer(call) {
    const { url, request, response } = call;
    response.setHeader("content-type", "text/plain; charset=utf-8");
    response.setHeader("cache-control", "no-store");
    const id = url.searchParams.get("SID");
    const session = sessions.get(id ?? "");
    const form = await readForm(call, session);
    if (id === null) start(call, form);
    else if (url.searchParams.get("TYPE") === "terminate") {
      if (session) end(session);
      response.end();
    } else if (!session) response.writeHead(400).end("Error: Unknown SID");
    else if (request.method === "POST") {
      confirm(session, url);
      receive(session, form);
      const size = session.outgoing.reduce((sum, { text }) => sum + text.length, 0);
      response.end(chunk(JSON.stringify([session.back ? 1 : 0, session.lastId, size])));
    } else attach(session, call);
  };
}

/** Forgets the messages that the client has, and gives the last of them. */
function confirm(session: Session, { searchParams }: URL): number {
  const last = Number(searchParams.get("AID") ?? 0);
  session.outgoing = session.outgoing.filter(({ id }) => id > last);
  return last;
}

/** The length counts characters, not bytes. */
function chunk(text: string): string {
  return `${text.length}\n${text}`;
}

/** The headers of the stream travel in its first request, which spares the browser a question beforehand. */
function readToken(form: URLSearchParams): string | undefined {
  return /^authorization: ?bearer (.+)$/im.exec(form.get("headers") ?? "")?.[1]?.trim();
}
