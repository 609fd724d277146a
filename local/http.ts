import type { IncomingMessage, ServerResponse } from "node:http";
import { isIP } from "node:net";
import { hostname, networkInterfaces } from "node:os";

/** One request to the local cloud. `url` is absolute, `body` is read on demand. */
export interface Call {
  request: IncomingMessage;
  response: ServerResponse;
  url: URL;
  /** Fails with `TooLong` above the given number of bytes. */
  text(longest?: number): Promise<string>;
  bytes(longest?: number): Promise<Buffer>;
}

/**
 * What is read of somebody who is not signed in, in bytes. A sign-in is shorter: it also has to fit the head of a request,
 * which ends at 16 KB. With more, a few dozen strangers could keep all tills waiting.
 */
export const LONGEST_OF_STRANGERS = 20 * 1024;

/** Whoever sent that made the mistake, so the cloud's log has no word of it: strangers could fill the disk. */
export class Unreadable extends Error {
  status = 400;
}

export class TooLong extends Unreadable {
  override status = 413;
}

/** Deeper than any document can be. */
const DEEPEST_NESTING = 500;

/** A few MB of nothing but brackets would keep everybody waiting while they are parsed. */
export function readJson(text: string): unknown {
  let depth = 0;
  let isQuoted = false;
  for (let at = 0; at < text.length && depth <= DEEPEST_NESTING; at++) {
    const sign = text[at]!;
    if (sign === '"') isQuoted = !isQuoted;
    else if (sign === "\\") at++;
    else if (isQuoted) continue;
    else if (sign === "[" || sign === "{") depth++;
    else if (sign === "]" || sign === "}") depth--;
  }
  if (depth > DEEPEST_NESTING) throw new TooLong("The request is nested too deeply.");
  try {
    return JSON.parse(text);
  } catch {
    throw new Unreadable("The request is no JSON.");
  }
}

/** A part of the local cloud: says which requests are its own and answers them. */
export interface Service {
  name: string;
  takes(call: Call): boolean;
  /** Whether it answers also under this name of the Internet, by which guests come. Nothing else does. */
  isForGuests?(call: Call): boolean;
  answer(call: Call): Promise<void> | void;
}

export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  sendText(response, status, JSON.stringify(body));
}

/** Also of an answer that begins before its work ends. */
export const JSON_HEADERS = { "content-type": "application/json; charset=utf-8" };

/** What is JSON already. */
export function sendText(response: ServerResponse, status: number, text: string | Buffer): void {
  if (!response.headersSent) response.writeHead(status, JSON_HEADERS);
  response.end(text);
}

/** Whether a connection comes from this machine itself. */
const isLoopback = (address: string) => /^(::1|(::ffff:)?127\.)/.test(address);

type Sender = Pick<Call, "request" | "url">;

/**
 * The network address that a request comes from. Guests from the Internet come by a server of this machine, which says
 * whose it is; under any other name whoever counts as somebody else each time could try PINs without end.
 */
export function senderOf(call: Sender): string {
  const address = call.request.socket.remoteAddress ?? "";
  const isPassedOn = isLoopback(address) && !isNameOfNetwork(call.url.hostname);
  return isPassedOn ? lineOf(passedOnFor(call)) || address : address;
}

/** Whoever has one IPv6 address has as many as he likes. All of them begin with the same four groups. */
function lineOf(address: string): string {
  if (isIP(address) !== 6 || !URL.canParse(`http://[${address}]`)) return address;
  const { hostname } = new URL(`http://[${address}]`);
  const [start = "", end = ""] = hostname.slice(1, -1).split("::");
  const groups = (text: string) => text.split(":").filter(Boolean);
  const zeros = Array<string>(8 - groups(start).length - groups(end).length).fill("0");
  const all = [...groups(start), ...zeros, ...groups(end)];
  // one of IPv4 in another spelling
  return all.slice(0, 6).join() === "0,0,0,0,0,ffff" ? hostname : `${all.slice(0, 4).join(":")}::`;
}

/** For whom another server says that it passes the request on; empty when none does. Some add the port. */
function passedOnFor({ request }: Sender): string {
  const last = [request.headers["x-forwarded-for"]].flat().join().split(",").at(-1)!.trim();
  return last.replace(/^\[(.+)\](:\d+)?$|^([\d.]+):\d+$/, "$1$3");
}

/** Whether the page at this origin comes from this machine, under whichever of its names and addresses. */
export function isThisMachine(origin: string): boolean {
  if (!URL.canParse(origin)) return false;
  const { hostname } = new URL(origin);
  if (/^(localhost|.+\.localhost|127\.0\.0\.1|\[::1\])$/.test(hostname)) return true;
  return [...networkAddresses(), networkName()].includes(hostname);
}

/** Whether the request is that of somebody at this machine, who has opened it by a name of this machine. */
export function isOpenedHere(call: Call): boolean {
  const address = call.request.socket.remoteAddress ?? "";
  return isLoopback(address) && isLoopback(passedOnFor(call) || address) && isThisMachine(call.url.origin);
}

/**
 * Whether the page at this origin is one of the system's own: served by this machine at its port, or under a name that
 * the settings give. Other programs of this machine serve pages, too. `calledAs` is the name that led a request here.
 */
export function isOwnPage(origin: string, port: number, names: string[] = [], calledAs = ""): boolean {
  if (!URL.canParse(origin)) return false;
  const url = new URL(origin);
  const isOwnPort = Number(url.port || 80) === port && url.protocol === "http:";
  return (isOwnPort && (url.hostname === calledAs || isThisMachine(origin))) || names.includes(url.hostname);
}

/**
 * Whether the name belongs to the local network. Any other can be made to lead here by whoever owns it, and the browser
 * would then take the system's answers for those of that site.
 */
export function isNameOfNetwork(hostname: string): boolean {
  return isIP(hostname.replace(/^\[|\]$/g, "")) !== 0 || /^[^.]+$|\.(localhost|local)$/.test(hostname);
}

/** What this machine is called in its network. It keeps that when it gets another address. */
export function networkName(): string | undefined {
  const name = hostname().toLowerCase();
  return /^[a-z\d-]+(\.local)?$/.test(name) && name !== "localhost" ? name : undefined;
}

/** Where other devices of the same network reach this machine. */
export function networkAddresses(): string[] {
  const addresses = Object.values(networkInterfaces()).flatMap((found) => found ?? []);
  return addresses
    .filter(({ family, internal }) => family === "IPv4" && !internal)
    .map(({ address }) => address);
}
