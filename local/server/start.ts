import { randomInt } from "node:crypto";
import { existsSync } from "node:fs";
import { rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { textOf } from "../../src/base/text";
import { decidesAccess, mayRead, mayWrite } from "../access/rules";
import { logRoleChange } from "../access/staff-changes";
import { replacePasswords } from "../auth/accounts";
import { KEYS } from "../auth/secrets";
import { authService } from "../auth/service";
import { openTokens } from "../auth/tokens";
import { CARD_FUNCTIONS, cardEndpoints } from "../card-reader/endpoints";
import { readerService } from "../card-reader/reader";
import { openDatabase } from "../database/database";
import { databaseService } from "../database/service";
import type { Database } from "../database/types";
import { callableFunctions } from "../functions/all";
import { startOrderCheck } from "../functions/order-check";
import { withOrderOps } from "../functions/order-ops";
import { logWrittenOrder } from "../functions/orders/edit-log";
import { functionsService } from "../functions/service";
import type { CloudSettings } from "../functions/types";
import type { Service } from "../http";
import { onlineOrderService } from "../platforms/online-order";
import { platformsService } from "../platforms/service";
import { type SettingsFile, settingsForPages } from "../settings/file";
import { storageService } from "../storage/service";
import { createSwitches, type Switches } from "../switches/switches";
import { notingAddresses } from "./addresses";
import { claimFolder } from "./claim";
import { pageNames, pagesService } from "./pages";
import { type RunningServer, startServer } from "./server";

export interface LocalOptions {
  /** Where everything is kept. Made when it is missing. */
  dataDir: string;
  /** The built pages. */
  pagesDir: string;
  /** 0, as without it, takes any free one. */
  port?: number;
  settings?: SettingsFile;
  /** Counts as the owner's until the next start. */
  ownerPin?: string | undefined;
  now?: () => number;
  /** Serves the page of the switches, by which anybody who reaches it can make the cloud fail. */
  switches?: boolean;
  /** Fills a database that did not exist before. */
  fill?: (database: Database) => Promise<void>;
  /** Pages under these names count as the system's own, whatever port serves them. */
  pageHosts?: string[];
  /** More services, asked before the others. */
  services?: Service[];
}

export interface RunningLocal extends Omit<RunningServer, "openPort"> {
  database: Database;
  settings: CloudSettings;
  switches: Switches;
  /** What the pages are told. */
  pageSettings: object;
}

const PROJECT = "corvanta-local";

/** The whole cloud and the pages of the system, on this machine. */
export async function startLocal(options: LocalOptions): Promise<RunningLocal> {
  const { dataDir, pagesDir, port = 0, now = Date.now } = options;
  const claim = await claimFolder(dataDir);
  const database = await openFilled(join(dataDir, "database"), options.fill).catch((error) => {
    claim.close();
    throw error;
  });
  const closeFolder = async () => {
    await database.close();
    claim.close();
  };
  const { bootstrapPin = await ownPin(database), password } = options.settings ?? {};
  if (password !== undefined) await replacePasswords(database, password);
  const settings = { bootstrapPin, ownerPin: options.ownerPin };
  const tokens = await openTokens(database, PROJECT, now);
  const switches = createSwitches();
  const pageSettings = {
    hostedHosts: [],
    cardFunctions: CARD_FUNCTIONS,
    ...settingsForPages(options.settings ?? {}),
    firebase: {
      apiKey: "local",
      appId: "local",
      projectId: PROJECT,
      storageBucket: `${PROJECT}.appspot.com`,
    },
    localCloud: {
      ports: {} as Record<string, number>,
      ...(options.switches && { takesSimulatedCards: true }),
    },
  };
  const functions = { database: withOrderOps(database, now), settings, now };
  const cloud = [
    authService(database, tokens, now),
    databaseService({
      database,
      readToken: tokens.readToken,
      ...switches.wrapAccess({ mayRead, mayWrite }),
      decidesAccess,
      noteWrite(caller, transaction, path, next, stored) {
        logRoleChange(caller, transaction, path, next);
        logWrittenOrder(caller, transaction, path, next, stored);
      },
    }),
    notingAddresses(functionsService(callableFunctions, functions, tokens), database, now),
    cardEndpoints(functions, { takesSimulated: options.switches === true }),
    storageService(join(dataDir, "pictures"), tokens),
  ];
  const server = await startServer(
    port,
    [
      ...(options.services ?? []),
      ...(options.switches ? [switches.service] : []),
      readerService(functions),
      platformsService(functions),
      onlineOrderService(functions, pageSettings.hostedHosts),
      ...cloud.map(switches.wrap),
      pagesService(pagesDir, () => pageSettings, switches.pageHead),
    ],
    [...pageSettings.hostedHosts, ...(options.pageHosts ?? [])],
  ).catch(async (error) => {
    await closeFolder();
    throw error;
  });
  pageSettings.localCloud.ports = await openPagePorts(database, server, pageNames(pagesDir));
  const endOrderCheck = startOrderCheck(database, now);
  return {
    ...server,
    database,
    settings,
    switches,
    pageSettings,
    async close() {
      await endOrderCheck();
      await server.close();
      await closeFolder();
    },
  };
}

/**
 * One for each page of another device. They stay the same: a page that is open through a restart goes on asking the port
 * that it knows, and would hear of no order again.
 */
async function openPagePorts(database: Database, server: RunningServer, pages: string[]) {
  const path = `${KEYS}/pagePorts`;
  const former = database.get(path)?.fields ?? {};
  const ports: Record<string, number> = {};
  for (const page of pages) {
    const wanted = Number(former[page]) || 0;
    // another program may have it by now
    ports[page] = await server.openPort(wanted).catch(() => server.openPort(0));
  }
  await database.transaction((transaction) => transaction.set(path, ports));
  return ports;
}

/** A new database gets its name once it is filled, so that a start broken off leaves no half of it. */
async function openFilled(folder: string, fill: LocalOptions["fill"]): Promise<Database> {
  if (fill && !existsSync(folder)) {
    const unfinished = `${folder}-unfinished`;
    await rm(unfinished, { recursive: true, force: true });
    const database = await openDatabase(unfinished);
    await fill(database);
    await database.close();
    await rename(unfinished, folder);
  }
  return openDatabase(folder);
}

export function makePin(): string {
  return String(randomInt(100_000, 1_000_000));
}

/** The PIN of a branch without a boss: made up once for a data folder, so that none is built in. */
async function ownPin(database: Database): Promise<string> {
  const path = `${KEYS}/bootstrapPin`;
  const stored = textOf(database.get(path)?.fields.pin);
  if (stored !== "") return stored;
  const pin = makePin();
  await database.transaction((transaction) => transaction.set(path, { pin }));
  return pin;
}
