/*
 * Starts one of three things, as the command line and settings.json say: the whole local cloud,
 * only the pages for a cloud project, or only the print service for a counter whose pages come
 * from elsewhere. `start` reads the options first; `startPages` and `startCloud` then give back
 * the same shape of port, address, printers and notes, so that the rest of the start need not know
 * which of them ran. Printing starts after that, because it needs the port and the printers.
 * Whatever fails on the way is thrown up to the one `try` at the top, which prints a sentence and
 * ends the program.
 */
import { accessSync, constants, mkdirSync } from "node:fs";
import { resolve } from "node:path";
import { parseArgs } from "node:util";
import { isWebAddress, joinNames, messageOf } from "../src/base/text";
import { DAY } from "../src/base/time";
import { everyAccount, everyBranch, findAccount, isPassword } from "./auth/accounts";
import { type NewPlace, openBranch, openRestaurant } from "./auth/restaurants";
import type { Database } from "./database/types";
import { ACCOUNTS, PASSWORD } from "./demo/accounts";
import { demoPictures } from "./demo/pictures/service";
import { RESTAURANT_PRINTERS } from "./demo/printers";
import { EMPLOYEES, OWNER } from "./demo/restaurant";
import { seedDemo } from "./demo/seed";
import { hasOwner } from "./functions/employees";
import { isOwnPage, networkAddresses, networkName } from "./http";
import { type PrintService, startPrintService } from "./print-service/service";
import { findLostAddresses } from "./server/addresses";
import { pagesService } from "./server/pages";
import { startServer } from "./server/server";
import { makePin, startLocal } from "./server/start";
import { readSettingsFile, type SettingsFile, settingsForPages } from "./settings/file";

/** The program behind `npm start`. It runs in the project folder, after the pages were built. */

const DEFAULT_PORT = "8080";
/**
 * `as const` lets `parseArgs` give each value its exact type. The same keys make up the list that
 * `parseOptions` shows after a mistake.
 */
const OPTIONS = {
  faults: { type: "boolean" },
  "owner-pin": { type: "boolean" },
  "printers-for": { type: "string" },
  restaurant: { type: "string" },
  branch: { type: "string" },
  port: { type: "string" },
  data: { type: "string" },
} as const;
/**
 * Found from this module's own folder, while settings.json and the data folder are looked for from
 * the folder in which the program was started.
 */
const pagesDir = resolve(import.meta.dirname, "../pages");

// the terminal may have been closed since: a word to nobody must not end the restaurant's cloud
for (const output of [process.stdout, process.stderr]) output.on("error", () => {});

// The exit has to be explicit: if printing fails after the server has begun to listen, that server
// would keep the process alive.
try {
  await start();
} catch (error) {
  console.error(`\n${sentenceFor(error)}\n`);
  process.exit(1);
}

/**
 * The printers' case returns before settings.json is read, so a computer that only prints needs no
 * such file. With a cloud project, only the port of all the options reaches `startPages`.
 */
async function start(): Promise<void> {
  const options = readOptions();
  if (options.printersFor) return startPrinters(options.printersFor);
  const file = readSettingsFile(resolve("settings.json"));
  if (file.firebase && options.opening)
    throw new Error("settings.json names a cloud project: restaurants are made there, not on this machine.");
  const system = file.firebase ? await startPages(options.port, file) : await startCloud(file, options);
  const printing = await startPrintService({
    isOwnOrigin: (origin) => isOwnPage(origin, system.port, file.hostedHosts),
    printers: system.printers,
  });
  sayStarted(
    [
      `Corvanta runs at ${system.address}`,
      ...otherDevices(system.port),
      ...system.notes,
      ...pageOf(printing),
    ],
    [system, printing],
  );
}

/** For a counter on a computer of its own: its pages come from that address, its printers are here. */
async function startPrinters(address: string): Promise<void> {
  // Each origin is reported once, however often its page asks again.
  const refused = new Set<string>();
  const isOwnOrigin = (origin: string) => {
    // such a counter says only that nothing answers here
    if (origin !== address && !refused.has(origin)) {
      refused.add(origin);
      console.log(`A page of ${origin} may not print: this computer prints for ${address} alone.`);
    }
    // Comparing the plain text is enough because `readPrintersFor` has cut the address down to its
    // origin, which has no path and no slash at the end.
    return origin === address;
  };
  const printing = await startPrintService({ isOwnOrigin });
  // it has said why
  if (printing.ports.length === 0) process.exit(1);
  sayStarted([`This computer prints for ${address}`, ...pageOf(printing)], [printing]);
}

/**
 * Names the first port alone, and gives an empty list when there is none, so callers can spread it
 * without asking.
 */
function pageOf({ ports }: PrintService): string[] {
  return ports.slice(0, 1).map((port) => `  printed tickets:  http://localhost:${port}`);
}

function sayStarted(lines: string[], running: { close(): Promise<void> }[]): void {
  // The parts close side by side, and the process ends only when all of them have. `once` takes
  // the listener away with the first signal, so a second Ctrl-C is not caught here and need not
  // wait for the closing.
  const end = async () => {
    await Promise.all(running.map((part) => part.close()));
    process.exit(0);
  };
  process.once("SIGINT", end);
  process.once("SIGTERM", end);
  // its window is closed
  process.once("SIGHUP", end);
  console.log(["", ...lines, "", "Ctrl-C ends it."].join("\n"));
}

/** By its numbers and by its name, which stays when the router gives it others. */
function otherDevices(port: number): string[] {
  // Without an address the name is left out as well, since no other device could reach it.
  const addresses = networkAddresses();
  const name = networkName();
  return [
    ...addresses.map((address) => `  on other devices: http://${address}:${port}`),
    ...(name && addresses.length > 0 ? [`  or by its name:   http://${name}:${port}`] : []),
  ];
}

/** With a real project only the pages come from here. */
async function startPages(port: number, settings: SettingsFile) {
  // The empty `hostedHosts` comes first, so a list from `settingsForPages` replaces it and the
  // pages find a list in either case.
  const server = await startServer(
    port,
    [pagesService(pagesDir, () => ({ hostedHosts: [], ...settingsForPages(settings) }))],
    settings.hostedHosts,
  );
  return { ...server, printers: [], notes: [`  cloud project:    ${settings.firebase?.projectId}`] };
}

/**
 * The order matters: the folder has to be writable before `startLocal` uses it, and the opening
 * has to be done before the notes are gathered, so that a restaurant or branch just made is in
 * them.
 */
async function startCloud(settings: SettingsFile, options: Options) {
  const { opening, switches, port, dataDir } = options;
  try {
    // the key that signs all sign-ins lies in it, which others who use this machine must not read
    mkdirSync(dataDir, { recursive: true, mode: 0o700 });
    // A recursive `mkdirSync` is content with a folder that exists already, even one that can only
    // be read, so writing is checked separately.
    accessSync(dataDir, constants.W_OK);
  } catch {
    const hint = "Choose another one: npm start -- --data /path/to/folder";
    throw new Error(`The data folder ${dataDir} cannot be written. ${hint}`);
  }
  // Turns true when `startLocal` calls `fill`. The opening has then been done in there, and the
  // check after the start keeps it from being done twice.
  let isNew = false;
  const fill = async (database: Database) => {
    isNew = true;
    // A restaurant of one's own takes the place of the demo: data filled this way never get both
    // at once.
    if (opening) return open(database, opening, settings);
    console.log("Making the demo restaurant …");
    await seedDemo({ database, now: Date.now() });
  };
  const services = [demoPictures];
  // Made here because it is needed twice: the cloud has to accept it, and the notes have to show
  // it.
  const ownerPin = options.ownerPin ? makePin() : undefined;
  const local = await startLocal({ dataDir, pagesDir, port, settings, switches, fill, services, ownerPin });
  if (opening && !isNew) await open(local.database, opening, settings);
  // Helpers with nothing to say give an empty list, which leaves no gap between the lines.
  const notes = [
    ...clockNotes(local.database),
    ...(await addressNotes(local.database, local.port)),
    ...ownNotes(local.database, settings),
    ...(await demoNotes(local.database, settings)),
    ...(everyBranch(local.database).some((branch) => !hasOwner(local.database, branch))
      ? [`  new branch's PIN: ${local.settings.bootstrapPin}, until its boss has one`]
      : []),
    ...(ownerPin ? [`  owner's PIN:      ${ownerPin}, until the next start`] : []),
    `  delivery guests:  ${local.address}/platforms`,
    `  data:             ${dataDir}`,
    ...(switches ? [`  faults to try:    ${local.address}/switches`] : []),
  ];
  // its printers are none that print: beside a real restaurant they would take its tickets
  const printers = ownAccounts(local.database).length === 0 ? RESTAURANT_PRINTERS : [];
  return { ...local, printers, notes };
}

/**
 * Something that exists already is reported and not thrown, so the same command can be used for
 * the next start and the cloud still comes up.
 */
async function open(database: Database, { what, place }: Opening, settings: SettingsFile): Promise<void> {
  const { name, email } = place;
  if (what === "branch") {
    const code = await openBranch(database, place);
    if (code === undefined) console.log(`${email} has a branch of this name already.`);
    else
      console.log(
        `The branch ${code} is ready for ${email}. A device that is set up from now on can be of it.`,
      );
    return;
  }
  // The password that comes back is printed only when settings.json has none; otherwise the file
  // is named and the password stays off the screen.
  const password = await openRestaurant(database, place, settings.password);
  // said at once: the start can still fail, and nobody can read the password up
  if (password === undefined) console.log(`${email} has an account already, which stays as it is.`);
  else if (settings.password) console.log(`${name} is ready for ${email}, password as in settings.json`);
  else console.log(`${name} is ready for ${email}, password ${password}\nNote it: it is not shown again.`);
}

/** Tills go by this machine's clock, which a power cut can have taken along. */
function clockNotes(database: Database): string[] {
  const now = Date.now();
  // Up to a day behind is let pass. If the database's time is Tuesday noon, a clock at Monday
  // 13:00 gets no note, and one at Monday 11:00 does.
  if (now > database.time().toMillis() - DAY) return [];
  return [
    `  This machine's clock says ${new Date(now).toDateString()}, but there are data of later days.`,
    // it may also have been fast before
    "  If that is not today, set it now: orders count for the day that it says.",
  ];
}

async function addressNotes(database: Database, port: number): Promise<string[]> {
  const lost = await findLostAddresses(database, port, Date.now());
  if (lost.length === 0) return [];
  const which = lost.length === 1 ? "that address" : "each of them";
  return [
    `  Counters may have unsent orders at ${joinNames(lost, lost.length)}:`,
    `  give this machine ${which} once more, and open it there.`,
  ];
}

/** A data folder that has moved may have left the file behind whose password it has. */
function passwordNote({ password }: SettingsFile): string {
  return password ? "as in settings.json" : "as last set in settings.json, or as shown when it was made";
}

/** Those that are not the demo's. */
function ownAccounts(database: Database) {
  // One such account is enough to count as a real restaurant: `startCloud` then leaves out the
  // demo's printers.
  return everyAccount(database).filter(({ uid }) => ACCOUNTS.every((demo) => demo.uid !== uid));
}

function ownNotes(database: Database, settings: SettingsFile): string[] {
  return ownAccounts(database).map(
    ({ email }) => `  sign in:          ${email}, password ${passwordNote(settings)}`,
  );
}

async function demoNotes(database: Database, settings: SettingsFile): Promise<string[]> {
  // The demo's owner stands for the whole demo: without that account there is no demo to sign in
  // to.
  if (!findAccount(database, OWNER.uid)) return [];
  // Tries the demo's password against the account as it is now. The password and the warning are
  // shown only while it still works; after a change the note says where to look instead.
  const isOpenToAll = await isPassword(database, OWNER.uid, PASSWORD);
  return [
    `  sign in:          ${OWNER.email}, password ${isOpenToAll ? PASSWORD : passwordNote(settings)}, PIN ${EMPLOYEES[0]?.pin}`,
    "                    (more accounts and PINs: local/demo/README.md)",
    ...(isOpenToAll
      ? ['  Everybody on this network can sign in so, until settings.json has your own { "password": "…" }']
      : []),
  ];
}

interface Opening {
  what: "restaurant" | "branch";
  place: NewPlace;
}

interface Options {
  switches: boolean;
  /**
   * Only the wish for a PIN; `startCloud` makes the PIN itself.
   */
  ownerPin: boolean;
  /** The address whose pages print here; nothing where the whole system is to run. */
  printersFor: string | undefined;
  /**
   * Nothing when the command line names neither a restaurant nor a branch.
   */
  opening: Opening | undefined;
  port: number;
  /**
   * Absolute, so messages and notes show the full path.
   */
  dataDir: string;
}

/**
 * Port, printing address and opening are checked here, before anything has been started or
 * written.
 */
function readOptions(): Options {
  const { values, positionals } = parseOptions();
  const { faults: switches = false, "owner-pin": ownerPin = false, restaurant, branch } = values;
  // The option goes before the environment, and that before the default. `||` instead of `??` lets
  // an empty text fall through to the next one.
  const port = readPort(values.port || process.env.PORT || DEFAULT_PORT);
  const dataDir = resolve(values.data || process.env.DATA_DIR || "data");
  const printersFor = readPrintersFor(values["printers-for"]);
  const options = { switches, ownerPin, printersFor, port, dataDir };
  // Words that come without either option count as a restaurant's.
  const what = branch === undefined ? "restaurant" : "branch";
  // a name without quotation marks comes word by word
  const words = [restaurant ?? [], branch ?? [], positionals].flat().join(" ");
  if (words === "") return { ...options, opening: undefined };
  const [, name, email] = /^(.*\S) +(\S+@\S+)$/.exec(words) ?? [];
  // With both options the words of two names would run into each other, so that is refused like a
  // missing name.
  if (name && email && !(restaurant && branch))
    return { ...options, opening: { what, place: { name, email } } };
  const example = `npm start -- --${what} "Blue Door Cafe" ana@bluedoor.example`;
  throw new Error(`A ${what} needs a name, and the e-mail address of its account behind it:\n${example}`);
}

function parseOptions() {
  try {
    // Throws for an option it does not know and for one that lacks its value; the sentence below
    // takes the place of its message.
    return parseArgs({ options: OPTIONS, allowPositionals: true });
  } catch {
    const known = Object.keys(OPTIONS).map((name) => `--${name}`);
    const where = "README.md and docs/running-a-restaurant.md say how.";
    throw new Error(`It can be started with ${joinNames(known, known.length)}. ${where}`);
  }
}

function readPrintersFor(text: string | undefined): string | undefined {
  if (text === undefined || isWebAddress(text)) return text && new URL(text).origin;
  const example = "npm start -- --printers-for http://192.168.1.5:8080";
  throw new Error(`It prints for the address at which this counter opens Corvanta:\n${example}`);
}

function readPort(text: string): number {
  const port = Number(text);
  // The digits are checked as well because `Number` also reads "", "1e3" and "0x50" as numbers.
  if (/^\d+$/.test(text) && port < 65_536) return port;
  throw new Error(`The port is "${text}", but a port is a number up to 65535.`);
}

function sentenceFor(error: unknown): string {
  // The cast promises more than is known: errors of another kind lack these fields, `syscall` is
  // then undefined, and their own message is used.
  const { code, syscall, port } = error as NodeJS.ErrnoException & { port?: number };
  if (syscall === "listen") {
    // A port that this user may not open, for instance, comes with another code and gets the
    // second wording.
    const reason = code === "EADDRINUSE" ? "is taken by another program" : "cannot be used";
    return `Port ${port} ${reason}. Choose another one: npm start -- --port 8090`;
  }
  return messageOf(error);
}
