import type { IncomingMessage, ServerResponse } from "node:http";
import { networkInterfaces } from "node:os";

/** One request to the local cloud. `url` is absolute, `body` is read on demand. */
export interface Call {
  request: IncomingMessage;
  response: ServerResponse;
  url: URL;
  text(): Promise<string>;
  bytes(): Promise<Buffer>;
}

/** A part of the local cloud: says which requests are its own and answers them. */
export interface Service {
  name: string;
  takes(call: Call): boolean;
  answer(call: Call): Promise<void> | void;
}

export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { "content-type": "application/json; charset=utf-8" });
  response.end(JSON.stringify(body));
}

/** Whether the page at this origin comes from this machine, under whichever of its names and addresses. */
export function isThisMachine(origin: string): boolean {
  if (!URL.canParse(origin)) return false;
  const { hostname } = new URL(origin);
  if (/^(localhost|.+\.localhost|127\.0\.0\.1|\[::1\])$/.test(hostname)) return true;
  return networkAddresses().includes(hostname);
}

/** Where other devices of the same network reach this machine. */
export function networkAddresses(): string[] {
  const addresses = Object.values(networkInterfaces()).flatMap((found) => found ?? []);
  return addresses
    .filter(({ family, internal }) => family === "IPv4" && !internal)
    .map(({ address }) => address);
}
