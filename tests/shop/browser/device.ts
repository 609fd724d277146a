import { createRandom, type Random } from "../../../local/demo/random";
import { messageOf } from "../../../src/base/text";
import { SECOND } from "../../../src/base/time";
import type { Clock } from "../clock";
import { ACCOUNT, BRANCH, type ShopCloud } from "../cloud/cloud";
import { Line } from "../cloud/connection";
import { secretOf } from "../cloud/printers";
import type * as Counter from "../screens/counter";
import type * as Editor from "../screens/editor";
import type * as Kitchen from "../screens/kitchen";
import type * as Register from "../screens/register";
import type * as Shell from "../screens/shell";
import type { Story } from "../story";
import { DeviceDatabases } from "./databases";
import { DeviceLocks } from "./locks";
import { type PrintJob, PrintService } from "./print-service";
import { DeviceStorage } from "./storage";
import { type BrowserWindow, openWindow } from "./window";

export interface Programs {
  shell(globals: object): typeof Shell;
  counter(globals: object): typeof Counter;
  register(globals: object): typeof Register;
  kitchen(globals: object): typeof Kitchen;
  editor(globals: object): typeof Editor;
}

export interface Page {
  device: Device;
  openedAt: number;
  /** There was no room then for what a power cut had taken from the device. */
  openedFull: boolean;
  frozenUntil: number;
  windows: BrowserWindow[];
}

/** The shell in a window of its own, with the frame of its order and payment screens. */
export interface Till extends Page {
  shell: Omit<typeof Shell, "findLedger"> & { findLedger(): ReturnType<typeof Shell.findLedger> };
  counter: typeof Counter;
  /** It has no ledger. */
  isRegister?: boolean;
  /** Since when it lacks what took the place of an order. */
  behindSince?: number | undefined;
}

/** Somebody edits a menu in it. */
export interface EditorPage extends Page {
  editor: typeof Editor;
}

export interface DeviceOptions {
  name: string;
  clockError: number;
  clock: Clock;
  random: Random;
  cloud: ShopCloud;
  /** Those that are opened on it. */
  programs: Partial<Programs>;
  story: Story;
}

const SETTINGS = { cardFunctions: "https://shop.test/cards/{function}" };
const PAGE = {
  getElementById: (id: string) => (id === "settings" ? { textContent: JSON.stringify(SETTINGS) } : null),
};

/** A device of the restaurant: what its browser keeps, its way to the cloud, and the tills that are open on it. */
export class Device {
  readonly name: string;
  readonly tills: Till[] = [];
  /** On the kitchen's device. */
  readonly kitchens: Page[] = [];
  readonly line: Line;
  readonly storage: DeviceStorage;
  readonly databases: DeviceDatabases;
  readonly locks = new DeviceLocks();
  readonly printing: PrintService;
  /** What staff read on its screens. */
  readonly said: string[] = [];
  /** What staff were told of tickets that did not come out, by the jobs' ids. */
  readonly toldOfTickets = new Map<string, string>();
  private windows: BrowserWindow[] = [];
  /** Infinity while it is offline, as far as its browser knows, or without room. */
  onlineSince = 0;
  roomSince = 0;
  private fullSince = 0;
  private closedAt = Number.POSITIVE_INFINITY;
  /** By how many milliseconds its own clock is fast. */
  clockError: number;
  /** By their names. Some of what they said may have arrived all the same. */
  readonly refusedEdits = new Set<string>();
  /** From when to when a till that is gone did what it may have neither stored nor told. */
  readonly forgotten: { from: number; to: number }[] = [];

  constructor(private readonly options: DeviceOptions) {
    const { name, clock, cloud, random, story, clockError } = options;
    this.name = name;
    this.clockError = clockError;
    this.line = new Line(cloud, clock, random, (what) => story.tell(name, what));
    this.storage = new DeviceStorage(clock.now);
    this.databases = new DeviceDatabases(clock.now, () => random.whole(0, 3));
    this.printing = new PrintService(random, (what) => story.tell(name, what), cloud.hasPrinter);
    const stored = this.storage.for(() => {});
    stored.setItem("restaurantUid", ACCOUNT);
    stored.setItem("restaurantBranch", BRANCH);
    this.bind(name);
    // all that has long been on the disk
    this.storage.losePower(Number.POSITIVE_INFINITY);
  }

  /** Sets it up as this device of the branch. */
  bind(deviceId: string): void {
    const stored = this.storage.for(() => {});
    stored.setItem("deviceId", deviceId);
    stored.setItem("deviceSecret", secretOf(deviceId));
  }

  get deviceId(): string {
    return this.storage.for(() => {}).getItem("deviceId") ?? "";
  }

  /** By its own clock. */
  readonly now = () => this.options.clock.now() + this.clockError;

  openTill(): void {
    const { programs } = this.options;
    const frame = {};
    const top = {};
    const shell = this.openWindow({
      window: top,
      parent: top,
      document: {
        addEventListener() {},
        getElementById: () => null,
        // one window stands for the order screen and the payment screen
        querySelector: (wanted: string) => (wanted.startsWith("iframe#") ? { contentWindow: frame } : null),
      },
    });
    const parent = Object.assign(top, {
      postMessage(data: unknown, origin: string) {
        const message = { type: "message", data: structuredClone(data), origin, source: frame };
        shell.later(0, () => shell.raise(message));
      },
    });
    const counter = this.openWindow({ window: { parent }, parent, document: PAGE });
    this.tills.push({
      ...this.pageOf(shell, counter),
      shell: programs.shell!(shell.globals),
      counter: programs.counter!(counter.globals),
    });
  }

  /** A counter in one window, without a shell around it. */
  openRegister(): void {
    const top = {};
    const own = { addEventListener() {}, querySelector: () => null, ...PAGE };
    const window = this.openWindow({ window: top, parent: top, document: own });
    const register = this.options.programs.register!(window.globals);
    this.tills.push({ ...this.pageOf(window), shell: register, counter: register, isRegister: true });
  }

  openKitchen(): void {
    const top = {};
    const window = this.openWindow({ window: top, parent: top, document: PAGE });
    this.kitchens.push(this.pageOf(window));
    this.options.programs.kitchen!(window.globals).openKitchen();
  }

  openEditor(): EditorPage {
    const top = {};
    const window = this.openWindow({ window: top, parent: top, document: PAGE });
    return { ...this.pageOf(window), editor: this.options.programs.editor!(window.globals) };
  }

  private pageOf(...windows: BrowserWindow[]): Page {
    return {
      device: this,
      // its orders are read after the journal
      openedAt: this.journalReadAt(),
      openedFull: this.roomSince === Number.POSITIVE_INFINITY,
      frozenUntil: 0,
      windows,
    };
  }

  /** A page that opens now waits for it up to 10 seconds, then looks again after 5. */
  private journalReadAt(): number {
    const [now, since] = [this.options.clock.now(), this.databases.journalSince];
    return since > now + 10 * SECOND ? since + 5 * SECOND : Math.max(now, since);
  }

  /** As by a crash or a tap on the wrong cross: nothing gets ready for it. */
  closeTill(till: Till): void {
    this.closedAt = this.options.clock.now();
    this.tills.splice(this.tills.indexOf(till), 1);
    this.closeWindows(till);
    this.noteForgotten();
  }

  closeKitchen(page: Page): void {
    this.kitchens.splice(this.kitchens.indexOf(page), 1);
    this.closeWindows(page);
  }

  closeWindows({ windows }: Page): void {
    this.windows = this.windows.filter((window) => !windows.includes(window));
    for (const window of windows) {
      window.close();
      this.databases.closeWindow(window.always);
      for (const held of [this.locks, this.line]) held.closeWindow(window.later);
    }
  }

  /** What its programs wrote since then is gone, unless they waited for the disk. */
  losePower(since: number): void {
    // what the last till had no time to store, the next one has found in the queues
    const isFoundSince = this.tills.some(({ openedAt }) => openedAt > since);
    const from = isFoundSince ? Math.min(since, this.closedAt) : since;
    for (const till of [...this.tills]) this.closeTill(till);
    this.storage.losePower(since);
    this.databases.losePower(since);
    this.line.losePower(since);
    this.forgotten.push({ from: this.storedBy(from) - SECOND, to: this.options.clock.now() });
  }

  freeze(page: Page, ms: number): void {
    const now = this.options.clock.now();
    // one that is frozen already never wakes sooner
    page.frozenUntil = Math.max(page.frozenUntil, now + ms);
    for (const window of page.windows) window.freeze(page.frozenUntil - now);
    this.noteForgotten();
  }

  /** What a till did right before its end it had no time to tell others, and without room it could store nothing. */
  private noteForgotten(): void {
    const now = this.options.clock.now();
    const from = this.storedBy(now);
    if (from < now || this.tills.length > 0) this.forgotten.push({ from: from - SECOND, to: now });
  }

  /** Up to when all that tills did was stored at that time: without room they try again every 5 seconds. */
  private storedBy(time: number): number {
    return time < this.roomSince + 6 * SECOND ? Math.min(time, this.fullSince) : time;
  }

  setOnline(isOnline: boolean): void {
    this.onlineSince = isOnline ? this.options.clock.now() : Number.POSITIVE_INFINITY;
    this.line.setUp(isOnline);
    for (const window of this.windows) {
      window.later(0, () => window.raise({ type: isOnline ? "online" : "offline" }));
    }
  }

  /** Something else on the device takes all the room there is, or gives it back. */
  setFull(isFull: boolean): void {
    if (isFull) this.fullSince = this.options.clock.now();
    this.roomSince = isFull ? Number.POSITIVE_INFINITY : this.options.clock.now();
    this.storage.setFull(isFull);
    this.databases.isFull = isFull;
  }

  private openWindow(own: object): BrowserWindow {
    const { name, clock, random, story } = this.options;
    const note = (...parts: unknown[]) => story.tell(name, `  console: ${parts.map(messageOf).join(" ")}`);
    const window = openWindow(clock, {
      now: this.now,
      random: createRandom(random.whole(0, 1e9)),
      others: () => this.windows.filter((other) => other !== window),
      storage: this.storage,
      report: (error) => story.fault(name, `failed: ${error instanceof Error ? error.stack : error}`),
    });
    const device = this;
    const connection = this.line.for(window.later);
    Object.assign(window.globals, own, {
      indexedDB: this.databases.for(window.always),
      connection,
      account: ACCOUNT,
      fetch: (address: string | URL, request: PrintJob) =>
        new URL(address).hostname === "127.0.0.1"
          ? this.printing.answer(request, window.later)
          : connection.fetch(new URL(address), request),
      AbortSignal: { timeout: (limit: number) => ({ limit }) },
      navigator: {
        get onLine() {
          return device.onlineSince !== Number.POSITIVE_INFINITY;
        },
        locks: this.locks.for(window.later),
      },
      console: { warn: note, error: note },
      noteRefusedEdit: (key: string) => this.refusedEdits.add(key),
      noteTicketTrouble: (jobId: string, sentence: string) => this.toldOfTickets.set(jobId, sentence),
      tellStaff: (message: string) => {
        this.said.push(message);
        story.tell(name, `says "${message}"`);
      },
    });
    this.windows.push(window);
    return window;
  }
}
