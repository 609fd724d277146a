import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { setImmediate } from "node:timers/promises";
import { createSignal } from "../../src/base/signal";
import { messageOf, recordOf, textOf } from "../../src/base/text";
import { SECOND } from "../../src/base/time";
import { isThisMachine, JSON_HEADERS, sendJson } from "../http";
import { installedPrinters } from "./installed";
import { type Job, readAppJob, readJob } from "./jobs";
import { drawJob, drawPage, FAULTS, type Fault } from "./page";
import type { Printer } from "./printers";
import { allSent, sendJob } from "./send";

interface PrintServiceOptions {
  /** Whether this is an address of the system's own pages: no other page may print or open the drawer. */
  isOwnOrigin(origin: string): boolean;
  /** The main one and the one that screens try next; 0 takes any free one. */
  ports?: number[];
  /** Those of the demo restaurant: their paper is on the page alone, and they can be made to fail. */
  printers?: Printer[];
  fault?: Fault;
}

export interface PrintService {
  /** Those of the ports that no other program holds. */
  ports: number[];
  close(): Promise<void>;
}

interface News {
  event: "job" | "fault" | "off";
  id?: number;
  data: string;
}

const KEPT_JOBS = 200;
/** No screen waits that long. */
const LATE_MS = 45 * SECOND;

/** The print service of the counter's computer. A page of its own shows each job that was taken as the paper it became. */
export async function startPrintService(options: PrintServiceOptions): Promise<PrintService> {
  const { isOwnOrigin, printers = [] } = options;
  const jobs: Job[] = [];
  const news = createSignal<News>();
  let fault = options.fault ?? "none";
  let off: string[] = [];

  const isDemo = printers.length > 0;

  const known = () => (fault === "uninstalled" ? printers.filter(({ address }) => address) : printers);
  const installed = async () =>
    isDemo
      ? known()
          .filter(({ address }) => !address)
          .map(({ name }) => name)
      : installedPrinters();

  async function print(request: IncomingMessage, response: ServerResponse, read = readJob) {
    if (fault === "refused") return sendJson(response, 500, failure("The printer refused the job."));
    if (fault === "paper") return sendJson(response, 200, failure("The printer is out of paper."));
    const content = read(await json(request), known());
    const name = textOf(content.request.printerName);
    if (name && !(await installed()).includes(name)) {
      throw new Error(`No printer named "${name}" is installed on this computer.`);
    }
    if (off.includes(content.printer)) {
      return sendJson(response, 200, failure(`The printer "${content.printer}" is switched off.`));
    }
    if (!printers.some((printer) => printer.name === content.printer)) {
      // should this program end before the job does, the page knows that it may have come out
      response.writeHead(200, JSON_HEADERS).flushHeaders();
      await sendJob(content.request, () => !request.socket.destroyed);
    }
    const time = Date.now();
    // ids rise over restarts too, so that an open page knows which jobs it has
    const job = { id: Math.max(time, (jobs.at(-1)?.id ?? 0) + 1), time, ...content };
    jobs.push(job);
    if (jobs.length > KEPT_JOBS) jobs.shift();
    news.emit(newsOf(job));
    const confirm = () => sendJson(response, 200, { success: true });
    if (fault === "late") setTimeout(confirm, LATE_MS).unref();
    else confirm();
  }

  /** Sends every job that the page does not have yet, then each new one as it comes. */
  function follow(request: IncomingMessage, response: ServerResponse) {
    const send = ({ event, id, data }: News) =>
      response.write(`event: ${event}\n${id ? `id: ${id}\n` : ""}data: ${data}\n\n`);
    response.writeHead(200, { "content-type": "text/event-stream", "cache-control": "no-store" });
    response.flushHeaders();
    const last = Number(request.headers["last-event-id"] ?? 0);
    for (const job of jobs.filter(({ id }) => id > last)) send(newsOf(job));
    response.on("close", news.listen(send));
  }

  async function chooseFault(request: IncomingMessage, response: ServerResponse) {
    const chosen = recordOf(await json(request)).fault;
    if (!isFault(chosen)) throw new Error(`"fault" is one of ${Object.keys(FAULTS).join(", ")}.`);
    fault = chosen;
    news.emit({ event: "fault", data: fault });
    sendJson(response, 200, { fault });
  }

  async function switchOff(request: IncomingMessage, response: ServerResponse) {
    const names = recordOf(await json(request)).printers;
    if (!Array.isArray(names)) throw new Error('"printers" are the names of those that are switched off.');
    off = names.map(String);
    news.emit({ event: "off", data: JSON.stringify(off) });
    sendJson(response, 200, { printers: off });
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const { pathname } = new URL(request.url ?? "/", "http://localhost");
    const { host, origin } = request.headers;
    // a foreign page can have its own name lead to this machine, and would then read every ticket without an origin
    if (!isThisMachine(`http://${host}`)) {
      return sendJson(response, 403, failure("The print service answers at http://localhost only."));
    }
    if (origin !== undefined) {
      const isShownHere = ports.some(
        (port) => origin === `http://localhost:${port}` || origin === `http://127.0.0.1:${port}`,
      );
      if (!isShownHere && !isOwnOrigin(origin)) {
        return sendJson(response, 403, failure("Only the pages of this system may print."));
      }
      response.setHeader("access-control-allow-origin", origin);
      response.setHeader("access-control-allow-headers", "content-type");
    }
    if (/^\/(print|printers|health)(\/|$)/.test(pathname)) {
      if (fault === "stopped") return request.socket.destroy();
      if (fault === "silent") return;
    }
    const route = `${request.method} ${pathname.replace(/^\/print\/.*/, "/print")}`;
    switch (route) {
      case "POST /print":
        return print(request, response);
      // the app reaches the printers by itself, whatever the service does
      case "POST /from-app":
        return print(request, response, readAppJob);
      case "GET /printers":
        return sendJson(response, 200, { printers: await installed(), ...(!isDemo && { drivers: false }) });
      case "GET /health":
        return sendJson(response, 200, { ok: true, service: "ZelPrinterService" });
      case "GET /jobs":
        return sendJson(response, 200, jobs.toReversed());
      case "GET /live":
        return follow(request, response);
      case "POST /fault":
        return chooseFault(request, response);
      case "POST /off":
        return switchOff(request, response);
      case "GET /":
        response.writeHead(200, { "content-type": "text/html; charset=utf-8" });
        return response.end(drawPage(fault, printers, off));
      default:
        // a page asks before it sends JSON to another address
        response.writeHead(request.method === "OPTIONS" ? 204 : 404).end();
    }
  }

  const servers = await Promise.all((options.ports ?? [17810, 17812]).map((port) => listen(port, answer)));
  const running = servers.filter((server) => server !== undefined);
  const ports = running.map((server) => (server.address() as AddressInfo).port);
  return {
    ports,
    async close() {
      for (const server of running) server.close();
      // a page that gets no answer takes the job to another printer
      await allSent();
      await setImmediate();
      for (const server of running) server.closeAllConnections();
    },
  };
}

function listen(
  port: number,
  answer: (request: IncomingMessage, response: ServerResponse) => unknown,
): Promise<Server | undefined> {
  const server = createServer(async (request, response) => {
    try {
      await answer(request, response);
    } catch (error) {
      sendJson(response, 200, failure(messageOf(error)));
    }
  });
  return new Promise((resolve) => {
    server.once("error", (error: NodeJS.ErrnoException) => {
      const isTaken = error.code === "EADDRINUSE";
      const reason = isTaken
        ? "is taken by another program, so the print service does not run there. Close that program (perhaps another Corvanta) and start again, or this computer does not print."
        : `cannot be opened, so the print service does not run there: ${error.message}`;
      console.warn(`Port ${port} ${reason}`);
      resolve(undefined);
    });
    server.listen(port, "127.0.0.1", () => resolve(server));
  });
}

const failure = (error: string) => ({ success: false, error });
const newsOf = (job: Job): News => ({ event: "job", id: job.id, data: JSON.stringify(drawJob(job)) });
const isFault = (value: unknown): value is Fault => typeof value === "string" && value in FAULTS;
