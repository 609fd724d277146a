import { lookup } from "node:dns/promises";
import { hostname as nameOfMachine, networkInterfaces } from "node:os";
import { recordOf } from "../../src/base/text";
import { DAY, SECOND } from "../../src/base/time";
import { withLimit } from "../../src/base/wait";
import { KEYS } from "../auth/secrets";
import type { Database } from "../database/types";
import type { Service } from "../http";

/**
 * A browser keeps what a counter has not sent by the address at which the counter was opened. When this machine gets another
 * one, nobody would look for those orders.
 */

const PATH = `${KEYS}/counterAddresses`;

/** A counter that nobody has used for so long was replaced. */
const LONGEST_UNUSED = 60 * DAY;

/** When a counter last worked at each address. */
function readAddresses(database: Database): [origin: string, at: number][] {
  return Object.entries(recordOf(database.get(PATH)?.fields)).map(([origin, at]) => [origin, Number(at)]);
}

/** The cloud's functions, which only counters call: it notes at which addresses they were opened. */
export function notingAddresses(functions: Service, database: Database, now: () => number): Service {
  const noted = new Map(readAddresses(database));
  return {
    ...functions,
    async answer(call) {
      await functions.answer(call);
      const { origin = "" } = call.request.headers;
      const isNoted = Math.abs(now() - (noted.get(origin) ?? 0)) < DAY;
      // a name of the Internet (https) leads here whatever address this machine gets
      if (isNoted || call.response.statusCode !== 200 || !origin.startsWith("http://")) return;
      noted.set(origin, now());
      const note = database.transaction((transaction) => transaction.merge(PATH, { [origin]: now() }));
      await note.catch(() => noted.delete(origin));
    },
  };
}

/** The addresses of counters that do not lead here any more. */
export async function findLostAddresses(database: Database, port: number, now: number): Promise<string[]> {
  const recent = readAddresses(database).filter(([, at]) => Math.abs(now - at) < LONGEST_UNUSED);
  const found = await Promise.all(
    recent.map(async ([origin]) => ((await leadsHere(origin, port)) ? [] : origin)),
  );
  return found.flat();
}

async function leadsHere(origin: string, port: number): Promise<boolean> {
  const { hostname, port: ownPort } = new URL(origin);
  if (Number(ownPort || 80) !== port) return false;
  if (/(^|\.)localhost$/.test(hostname) || shortName(hostname) === shortName(nameOfMachine())) return true;
  const own = Object.values(networkInterfaces()).flatMap((found) => found ?? []);
  const name = hostname.replace(/^\[|\]$/g, "");
  const found = await withLimit(lookup(name, { all: true }), 2 * SECOND).catch(() => []);
  return found.some(({ address }) => /^127\./.test(address) || own.some((each) => each.address === address));
}

/** Not every machine finds itself by the name that others know. */
const shortName = (name: string) => name.toLowerCase().replace(/\.local$/, "");
