import type { IncomingMessage, ServerResponse } from "node:http";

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
