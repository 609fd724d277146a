import { ServerResponse } from "node:http";
import { recordOf } from "../../src/base/text";
import { delay } from "../../src/base/wait";
import type { Access, DocumentUse } from "../database/protocol/writes";
import { DatabaseRefusal, type Status } from "../database/refusal";
import type { Fields } from "../database/types";
import { type RefusalCode, statusOf } from "../functions/types";
import { type Call, isNameOfNetwork, type Service, sendJson } from "../http";
import { ANDROID_APP_SCRIPT } from "./android-app";
import { type DesktopUpdate, desktopHostScript } from "./desktop-host";
import { switchesPage } from "./page";

/** What goes wrong on purpose, for tests and for trying out. Without any entry everything works. */
export interface Faults {
  /** Pages are still served, the cloud behind them hangs up or never answers, as when the Internet is down. */
  connection?: "closed" | "silent";
  /** Every answer of the cloud comes so much later. */
  lateMs?: number;
  calls?: CallFault[];
  documents?: DocumentFault[];
  /** Pages that are loaded from now on believe themselves in the desktop host, which finds a new version. */
  desktopUpdate?: DesktopUpdate;
  /** Pages that are loaded from now on believe themselves in the Android app. */
  isAndroidApp?: boolean;
}

interface CallFault {
  /** The cloud function that it happens to; those for cards are named in lower case. */
  name: string;
  /** Refused with this message, and nothing is done. */
  refuse?: string;
  /** "failed-precondition" without it. */
  code?: RefusalCode;
  /** What a refusal says beside its message, such as a platform's own words. */
  details?: unknown;
  /** It is carried out, but its answer gets lost. */
  loseAnswer?: boolean;
  /** The request arrives a second time, and the second answer counts. */
  isDoubled?: boolean;
  lateMs?: number;
  /** After so many calls the function works again. */
  times?: number;
}

interface DocumentFault {
  /** "branches/ZEL_MAIN/settings/config"; a star stands for any text within one part of the path. */
  path: string;
  refuse?: DocumentUse | "everything";
  /** Carried out, or refused, so many milliseconds later. Of a screen that follows it only the beginning is. */
  lateMs?: number;
  /** What is late; without it everything is. */
  late?: DocumentUse;
  /** Only writes of a document with this field. */
  withField?: string;
  /** For writes and for queries of a collection. Without it the account has no permission. */
  status?: Status;
  message?: string;
}

export interface Switches {
  /** The page of the switches and the address that sets them. */
  service: Service;
  set(faults: Faults): void;
  /** What pages have in their heads by it. */
  pageHead(): string;
  /** The same service, with the faults that are switched on. */
  wrap(service: Service): Service;
  /** The access rules, with the faults that are switched on. */
  wrapAccess(access: Access): Access;
}

export function createSwitches(): Switches {
  let faults: Faults = {};
  const open = new Set<ServerResponse>();

  function set(next: Faults): void {
    const cut = faults.connection !== next.connection;
    // what is counted down here stays whole there
    faults = structuredClone(next);
    if (!cut) return;
    // also what was under way; a line that was silent is dead once the connection is back
    for (const response of open) {
      if (next.connection === "silent") Object.assign(response, { write: () => true, end: () => response });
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
    const isFunction = service.name === "functions" || service.name === "cards";
    const fault = isFunction ? takeCallFault(name ?? "") : undefined;
    const lateMs = (faults.lateMs ?? 0) + (fault?.lateMs ?? 0);
    if (lateMs > 0) await delay(lateMs);
    if (fault?.refuse !== undefined) {
      if (service.name === "cards") return sendJson(response, 409, { ok: false, error: fault.refuse });
      const status = statusOf(fault.code ?? "failed-precondition");
      return sendJson(response, 400, { error: { status, message: fault.refuse, details: fault.details } });
    }
    if (fault?.loseAnswer) response.end = () => response.destroy();
    if (!fault?.isDoubled) return service.answer(call);
    const sent = await call.text();
    const again = { ...call, text: async () => sent };
    await service.answer({ ...again, response: new ServerResponse(call.request) });
    await service.answer(again);
  }

  function takeCallFault(name: string): CallFault | undefined {
    const fault = faults.calls?.find((candidate) => candidate.name === name && candidate.times !== 0);
    if (fault?.times) fault.times--;
    return fault;
  }

  function lateBy(path: string, use: DocumentUse): number {
    const fault = faults.documents?.find(
      ({ path: pattern, lateMs, late = use }) => lateMs && late === use && fits(pattern, path),
    );
    return fault?.lateMs ?? 0;
  }

  function isRefused(path: string, use: DocumentUse, document: Fields | undefined): boolean {
    const fault = faults.documents?.find(
      ({ path: pattern, refuse, withField }) =>
        (refuse === use || refuse === "everything") &&
        (withField === undefined || (document !== undefined && withField in document)) &&
        fits(pattern, path),
    );
    const isDocument = path.split("/").length % 2 === 0;
    // a document that somebody follows is also checked when others change it, where nobody hears a reason
    if (fault?.status && !(use === "read" && isDocument)) {
      throw new DatabaseRefusal(fault.status, fault.message ?? "Refused to try it out.");
    }
    return fault !== undefined;
  }

  return {
    set,
    pageHead() {
      if (faults.isAndroidApp) return ANDROID_APP_SCRIPT;
      return faults.desktopUpdate ? desktopHostScript(faults.desktopUpdate) : "";
    },
    wrap: (service) => ({ ...service, answer: (call) => answer(service, call) }),
    wrapAccess: ({ mayRead, mayWrite }) => ({
      lateBy,
      mayRead: (caller, path, stored) => !isRefused(path, "read", stored) && mayRead(caller, path, stored),
      mayWrite: (caller, path, next, ...rest) =>
        !isRefused(path, next ? "write" : "delete", next) && mayWrite(caller, path, next, ...rest),
    }),
    service: {
      name: "switches",
      // by a name of the Internet strangers come, too, who could make the cloud fail
      takes: ({ url }) => url.pathname === "/switches" && isNameOfNetwork(url.hostname),
      async answer({ request, response, text }) {
        if (request.method === "POST") {
          const next: unknown = JSON.parse(await text());
          set(recordOf(next));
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
