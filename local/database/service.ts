import type { Caller } from "../functions/types";
import { type Service, sendJson } from "../http";
import { createChannels } from "./protocol/channel";
import { createListeners } from "./protocol/listen";
import { answerRequest } from "./protocol/requests";
import { openWriteStream } from "./protocol/write-stream";
import { type Access, commitWrites } from "./protocol/writes";
import { DatabaseRefusal, errorOf, permissionDenied } from "./refusal";
import type { Database } from "./types";

interface DatabaseServiceOptions extends Access {
  database: Database;
  /** Who a token belongs to; nothing when it is forged or has expired. */
  readToken(idToken: string): Caller | undefined;
}

const CHANNELS = "/google.firestore.v1.Firestore/";

/** The document database as the client kit reaches it: plain requests, and a live channel. */
export function databaseService({ database, readToken, ...access }: DatabaseServiceOptions): Service {
  /** A kit that is told that its token is no good gets a new one and tries again. */
  function callerOf(token: string | undefined): Caller | undefined {
    if (!token || token === "null") return undefined;
    const caller = readToken(token);
    if (!caller) throw new DatabaseRefusal("UNAUTHENTICATED", "The sign-in is no longer valid.");
    return caller;
  }

  /** Nobody reaches a document without a sign-in, so nothing that a stranger sends is read. */
  function signedIn(token: string | undefined): Caller {
    const caller = callerOf(token);
    if (!caller) throw permissionDenied();
    return caller;
  }

  const listen = createListeners(database, access);
  const channels = createChannels(
    ({ url }, channel, token) => {
      if (url.pathname.startsWith(`${CHANNELS}Listen/`)) return listen(channel, () => callerOf(token));
      return openWriteStream(
        channel,
        () => void callerOf(token),
        (root, writes) => commitWrites({ database, access, caller: signedIn(token) }, root, writes),
      );
    },
    (token) => token !== undefined && readToken(token) !== undefined,
  );

  return {
    name: "database",
    takes: ({ url: { pathname } }) =>
      pathname.startsWith(CHANNELS) || /^\/v1\/projects\/[^/]+\/databases\//.test(pathname),
    async answer(call) {
      if (call.url.pathname.startsWith(CHANNELS)) return channels(call);
      try {
        const token = call.request.headers.authorization?.replace(/^Bearer /i, "");
        sendJson(
          call.response,
          200,
          await answerRequest({ database, access, caller: signedIn(token) }, call),
        );
      } catch (error) {
        const { code, ...told } = errorOf(error);
        sendJson(call.response, HTTP_CODES[told.status], { error: told });
      }
    },
  };
}

const HTTP_CODES = {
  INVALID_ARGUMENT: 400,
  NOT_FOUND: 404,
  ALREADY_EXISTS: 409,
  PERMISSION_DENIED: 403,
  FAILED_PRECONDITION: 409,
  UNIMPLEMENTED: 501,
  INTERNAL: 500,
  UNAUTHENTICATED: 401,
} as const;
