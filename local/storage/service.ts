import { createHash, randomUUID } from "node:crypto";
import { createReadStream, mkdirSync } from "node:fs";
import { readFile, rename, rm, writeFile } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { textOf } from "../../src/base/text";
import { mayUpload } from "../access/rules";
import type { Tokens } from "../auth/tokens";
import { type Call, type Service, sendJson } from "../http";
import { readUpload } from "./upload";

const OBJECTS = /^\/v0\/b\/([^/]+)\/o(?:\/(.+))?$/;

const MAX_PICTURE_BYTES = 10 * 1024 * 1024;

interface StoredObject {
  name: string;
  bucket: string;
  contentType: string;
  size: string;
  timeCreated: string;
  updated: string;
  /** Whoever has the picture's address sees it, signed in or not. */
  downloadTokens: string;
}

/** Keeps the pictures that screens upload, and serves them at the addresses that the client kit makes. */
export function storageService(folder: string, tokens: Tokens): Service {
  mkdirSync(folder, { recursive: true });
  // an object's name is chosen outside, so no file is called by it
  const fileOf = (name: string) => join(folder, createHash("sha256").update(name).digest("hex"));

  const callerOf = ({ headers }: IncomingMessage) =>
    tokens.readToken(headers.authorization?.replace(/^Firebase /, ""));

  async function store({ request, url, bytes }: Call, bucket: string): Promise<StoredObject> {
    const name = textOf(url.searchParams.get("name"));
    const caller = callerOf(request);
    if (!mayUpload(caller, name)) throw new StorageRefusal(403, "This account may not store a file here.");
    const { contentType, content } = readUpload(request.headers["content-type"] ?? "", await bytes());
    if (!contentType.startsWith("image/") || content.length > MAX_PICTURE_BYTES) {
      throw new StorageRefusal(400, "Only pictures of at most 10 MB can be stored.");
    }
    const now = new Date().toISOString();
    const size = String(content.length);
    const times = { timeCreated: now, updated: now };
    const object = { name, bucket, contentType, size, ...times, downloadTokens: randomUUID() };
    await writeWhole(fileOf(name), content);
    await writeWhole(`${fileOf(name)}.json`, JSON.stringify(object));
    return object;
  }

  async function find(name: string): Promise<StoredObject> {
    const stored = await readFile(`${fileOf(name)}.json`, "utf8").catch(() => undefined);
    if (stored === undefined) throw new StorageRefusal(404, "There is no such picture.");
    return JSON.parse(stored);
  }

  async function handle(call: Call): Promise<void> {
    const { request, response, url } = call;
    const [, bucket = "", path] = OBJECTS.exec(url.pathname) ?? [];
    if (request.method === "POST" && path === undefined) {
      return sendJson(response, 200, await store(call, bucket));
    }
    if (request.method !== "GET" || path === undefined) {
      throw new StorageRefusal(501, "Pictures can be stored and read, nothing else.");
    }
    const object = await find(decodeURIComponent(path));
    if (url.searchParams.get("alt") !== "media") {
      const caller = callerOf(request);
      if (!mayUpload(caller, object.name))
        throw new StorageRefusal(403, "This account may not see this file.");
      return sendJson(response, 200, object);
    }
    if (url.searchParams.get("token") !== object.downloadTokens) {
      throw new StorageRefusal(403, "The address of this picture is not complete.");
    }
    response.writeHead(200, {
      "content-type": object.contentType,
      "content-length": object.size,
      "cache-control": "public, max-age=31536000, immutable",
      "x-content-type-options": "nosniff",
      // a drawing may hold a script, which must not run as one of our pages
      "content-security-policy": "default-src 'none'; style-src 'unsafe-inline'; sandbox",
    });
    // never whole: many who ask at the same time and read no answer would have as many copies in memory
    await pipeline(createReadStream(fileOf(object.name)), response).catch((error) => {
      if (error.code !== "ERR_STREAM_PREMATURE_CLOSE") throw error;
    });
  }

  return {
    name: "storage",
    takes: ({ url }) => OBJECTS.test(url.pathname),
    // the dishes of a menu that has a domain of its own
    isForGuests: ({ request, url }) =>
      request.method === "GET" && OBJECTS.test(url.pathname) && url.searchParams.get("alt") === "media",
    async answer(call) {
      try {
        await handle(call);
      } catch (error) {
        if (!(error instanceof StorageRefusal)) throw error;
        sendJson(call.response, error.status, { error: { code: error.status, message: error.message } });
      }
    },
  };
}

class StorageRefusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

/** A power cut leaves the old file or the new one, never half of it. */
async function writeWhole(file: string, content: Buffer | string): Promise<void> {
  const half = `${file}.${randomUUID()}`;
  try {
    await writeFile(half, content, { flush: true });
    await rename(half, file);
  } catch (error) {
    // what did not fit would take the last room from the orders
    await rm(half, { force: true });
    throw error;
  }
}
