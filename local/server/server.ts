import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { type Call, isNameOfNetwork, isOwnPage, type Service, sendJson, TooLong, Unreadable } from "../http";

export interface RunningServer {
  /** "http://localhost:8080" */
  address: string;
  port: number;
  /** One more port with the same services. */
  openPort(port: number): Promise<number>;
  close(): Promise<void>;
}

/**
 * The client kit sends up to ten waiting documents in one request. A full one has 1 MB, and four to eight times as many
 * bytes on its way: the more of them, the shorter its fields are.
 */
const MAX_BODY_BYTES = 100 * 1024 * 1024;

/**
 * Serves the services, the first that takes a request answers it. `names` are those of the Internet under which it is
 * reached. Fails with the code EADDRINUSE on a taken port.
 */
export async function startServer(
  port: number,
  services: Service[],
  names: string[] = [],
): Promise<RunningServer> {
  const servers: Server[] = [];
  // the port of the pages, whichever of the others they call
  let main = 0;
  const openPort = async (wanted: number) => {
    const server = createServer(
      oneByOne((request, response) => answer(request, response, { services, names, port: main })),
    );
    // shorter than the browser's own limit, and a write could go into a connection that is just being closed
    server.keepAliveTimeout = 90_000;
    await new Promise<void>((resolve, reject) => {
      server.once("error", reject);
      server.listen(wanted, resolve);
    });
    servers.push(server);
    return (server.address() as AddressInfo).port;
  };
  main = await openPort(port);
  return {
    address: `http://localhost:${main}`,
    port: main,
    openPort,
    async close() {
      await Promise.all(
        servers.map((server) => {
          const closed = new Promise((resolve) => server.close(resolve));
          // a screen's live query never ends by itself
          server.closeAllConnections();
          return closed;
        }),
      );
    },
  };
}

/** More than any browser or proxy sends ahead. */
const MOST_IN_LINE = 20;

type Listener = (request: IncomingMessage, response: ServerResponse) => void;

/**
 * Begins with a connection's next request once the one before it is answered, and reads no more of them until then. Whoever
 * asks a thousand times and takes no answer would have a thousand answers in memory. What had been read by then waits in
 * line; thousands of connections with a thousand requests each would fill the memory, too, so a long line is closed.
 */
function oneByOne(listener: Listener): Listener {
  const lines = new WeakMap<Socket, (() => void)[]>();
  const openLine = (socket: Socket) => {
    const line: (() => void)[] = [];
    lines.set(socket, line);
    // the server itself reads on as soon as an answer has left
    socket.on("resume", () => {
      if (line.length > 1) socket.pause();
    });
    return line;
  };
  return (request, response) => {
    const { socket } = request;
    const line = lines.get(socket) ?? openLine(socket);
    if (line.length === MOST_IN_LINE) {
      socket.destroy();
      return;
    }
    const begin = () => listener(request, response);
    response.once("close", () => {
      line.shift();
      if (!socket.writable) return;
      if (line.length === 1) socket.resume();
      line[0]?.();
    });
    if (line.push(begin) === 1) begin();
    else socket.pause();
  };
}

interface Served {
  services: Service[];
  names: string[];
  port: number;
}

/** Whatever a request does, the cloud goes on for all others. */
async function answer(request: IncomingMessage, response: ServerResponse, served: Served): Promise<void> {
  try {
    await serve(request, response, served);
  } catch (error) {
    if (error instanceof Unreadable) {
      // the rest is not read, so nothing that comes after it on this connection would be
      response.setHeader("connection", "close");
      return sendJson(response, error.status, { error: error.message });
    }
    // without what follows the path, which may hold a link's token
    console.error(`[LOCAL CLOUD] ${request.method} ${request.url?.split("?")[0]} failed:`, error);
    if (response.headersSent) response.destroy();
    // an error's own words may name folders of this machine
    else sendJson(response, 500, { error: "Something went wrong. Please try again." });
  }
}

async function serve(
  request: IncomingMessage,
  response: ServerResponse,
  { services: all, names: own, port }: Served,
): Promise<void> {
  const call = readCall(request, response);
  if (!call) return sendJson(response, 400, { error: "This address cannot be read." });
  const { hostname } = call.url;
  const isOwn = isNameOfNetwork(hostname) || own.includes(hostname);
  const services = isOwn ? all : all.filter((service) => service.isForGuests?.(call));
  const names = isOwn ? own : [...own, hostname];
  if (services.length === 0) {
    response.writeHead(403, { "content-type": "text/plain; charset=utf-8" });
    response.end(
      `Corvanta does not answer as ${hostname}. Open it by the address that its start has printed, or add the name to "hostedHosts" in settings.json.`,
    );
    return;
  }
  // pages of other sites and programs, open in the same browser, get no answer
  const { origin } = request.headers;
  if (origin && !isOwnPage(origin, port, names, hostname)) {
    return sendJson(response, 403, { error: `Requests from ${origin} are not accepted.` });
  }
  if (origin) allowOrigin(request, response, origin);
  // nor do they show a page of ours in a frame, where a tap on theirs could be one on ours; the kitchen's app does, under
  // the other name of this machine
  const framers = [`http://localhost:${port}`, `http://127.0.0.1:${port}`, ...own.map((name) => `${name}:*`)];
  response.setHeader("content-security-policy", `frame-ancestors 'self' ${framers.join(" ")}`);
  if (request.method === "OPTIONS") {
    response.writeHead(204).end();
    return;
  }
  const service = services.find((candidate) => candidate.takes(call));
  if (service) await service.answer(call);
  else sendJson(response, 404, { error: `Nothing is served at ${call.url.pathname}.` });
}

function readCall(request: IncomingMessage, response: ServerResponse): Call | undefined {
  // joined as texts: "//name/…" taken as a link would name the host, which decides who is answered
  const address = `http://${request.headers.host}${request.url}`;
  if (!request.url?.startsWith("/") || !URL.canParse(address)) return undefined;
  const bytes = (longest = MAX_BODY_BYTES) => readBody(request, longest);
  const text = async (longest?: number) => (await bytes(longest)).toString("utf8");
  return { request, response, url: new URL(address), text, bytes };
}

async function readBody(request: IncomingMessage, longest: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let length = 0;
  try {
    for await (const chunk of request as AsyncIterable<Buffer>) {
      length += chunk.length;
      if (length > longest) throw new TooLong(`The request has more than ${longest} bytes.`);
      chunks.push(chunk);
    }
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ECONNRESET") throw error;
    // the browser has closed in the middle: there is nothing to do for it, and nobody to tell
    return new Promise(() => {});
  }
  return Buffer.concat(chunks);
}

function allowOrigin(request: IncomingMessage, response: ServerResponse, origin: string): void {
  response.setHeader("access-control-allow-origin", origin);
  response.setHeader("access-control-allow-credentials", "true");
  response.setHeader("vary", "origin");
  if (request.method !== "OPTIONS") return;
  response.setHeader("access-control-allow-methods", "GET, POST, PUT, PATCH, DELETE");
  const headers = request.headers["access-control-request-headers"];
  if (headers) response.setHeader("access-control-allow-headers", headers);
  response.setHeader("access-control-max-age", "3600");
}
