import type { ServerResponse } from "node:http";
import { isRecord } from "../../src/base/text";
import { delay } from "../../src/base/wait";
import { type Call, type Service, sendJson } from "../http";
import { switchesPage } from "./page";

/** What goes wrong on purpose, for tests and for trying out. Without any entry everything works. */
export interface Faults {
  /** Pages are still served, the cloud behind them hangs up or never answers, as when the Internet is down. */
  connection?: "closed" | "silent";
  /** Every answer of the cloud comes so much later. */
  lateMs?: number;
  calls?: CallFault[];
  documents?: DocumentFault[];
}

export interface CallFault {
  /** The cloud function that it happens to. */
  name: string;
  /** Refused with this message, and nothing is done. */
  refuse?: string;
  /** It is carried out, but its answer gets lost. */
  loseAnswer?: boolean;
  lateMs?: number;
  /** After so many calls the function works again. */
  times?: number;
}

export interface DocumentFault {
  /** "branches/ZEL_MAIN/settings/config"; a star stands for any text within one part of the path. */
  path: string;
  refuse: "read" | "write" | "both";
}

export interface Switches {
  /** The page of the switches and the address that sets them. */
  service: Service;
  set(faults: Faults): void;
  /** The same service, with the faults that are switched on. */
  wrap(service: Service): Service;
  refusesDocument(path: string, use: "read" | "write"): boolean;
}

export function createSwitches(): Switches {
  let faults: Faults = {};
  const open = new Set<ServerResponse>();

  function set(next: Faults): void {
    const cut = faults.connection !== next.connection;
    faults = next;
    if (!cut) return;
    // also what was under way; a line that was silent is dead once the connection is back
    for (const response of open) {
      if (next.connection === "silent") response.socket?.cork();
      else response.destroy();
    }
  }

  async function answer(service: Service, call: Call): Promise<void> {
    const { response } = call;
    open.add(response);
    response.once("close", () => open.delete(response));
    if (faults.connection === "closed") return void response.destroy();
    if (faults.connection === "silent") return;
    const name = call.url.pathname.split("/").at(-1);
    const fault = service.name === "functions" ? takeCallFault(name ?? "") : undefined;
    const lateMs = (faults.lateMs ?? 0) + (fault?.lateMs ?? 0);
    if (lateMs > 0) await delay(lateMs);
    if (fault?.refuse !== undefined) {
      return sendJson(response, 400, { error: { status: "FAILED_PRECONDITION", message: fault.refuse } });
    }
    if (fault?.loseAnswer) response.end = () => response.destroy();
    await service.answer(call);
  }

  function takeCallFault(name: string): CallFault | undefined {
    const fault = faults.calls?.find((candidate) => candidate.name === name && candidate.times !== 0);
    if (fault?.times) fault.times--;
    return fault;
  }

  return {
    set,
    wrap: (service) => ({ ...service, answer: (call) => answer(service, call) }),
    refusesDocument: (path, use) =>
      (faults.documents ?? []).some(
        (fault) => fault.refuse !== (use === "read" ? "write" : "read") && fits(fault.path, path),
      ),
    service: {
      name: "switches",
      takes: ({ url }) => url.pathname === "/switches",
      async answer({ request, response, text }) {
        if (request.method === "POST") {
          const next: unknown = JSON.parse(await text());
          set(isRecord(next) ? next : {});
          return sendJson(response, 200, faults);
        }
        response.writeHead(200, { "content-type": "text/html; charset=utf-8", "cache-control": "no-store" });
        response.end(switchesPage(faults));
      },
    },
  };
}

function fits(pattern: string, path: string): boolean {
  const parts = pattern.split("*").map((part) => part.replace(/[.+?^${}()|[\]\\]/g, "\\$&"));
  return new RegExp(`^${parts.join("[^/]*")}$`).test(path);
}
