import { dayKey } from "../../../base/time";
import {
  kv2PrinterIdFromJob,
  mayPrintJob,
  type PanelPrintV2Binding,
  type PanelPrintV2DeviceConfig,
  printerOnDevice,
  printsAny,
} from "./bindings";
import { missedAt, type PrintJob } from "./job";
import { groupName } from "./print-groups";
import { beganToTake, GROUP_ALL_ID, isInNetwork, type KitchenPrintV2Printer, wayTo } from "./printers";
import { hasContentFor } from "./ticket";

/**
 * Who prints what goes to a station, and can he? The kitchen asks for its tickets by this answer, the counters say by it why
 * one is missing, and Printer Setup what has still to be set up.
 */

/** A device that the kitchen may ask for tickets. */
export interface Counter {
  id: string;
  name: string;
  bindings: PanelPrintV2DeviceConfig;
  /** The device takes money, so its screen prints. One for menus or for orders alone may never do so. */
  isTill: boolean;
  isOff: boolean;
  /** Its print service has answered at some time, or it is the Android app, which needs none. */
  hasPrintService?: boolean;
  /** When the device last told the cloud of itself. */
  seenAt: number;
  /** The printers of its computer, where they are known. */
  installed?: readonly string[];
}

export type Trouble =
  /**
   * No till prints for the station, or its printer is plugged in at one till and the tickets go to another that nobody has
   * set up.
   */
  | { kind: "unprinted" }
  /** The printer is plugged in at a till that is off, while others are on. */
  | { kind: "off"; counter: Counter }
  /** The printer was replaced, and this till has not heard of the new one. */
  | { kind: "old"; counter: Counter; way: string }
  /** This till is to print for the station, and nobody has said on which printer. */
  | { kind: "unnamed"; counter: Counter }
  /** Its computer lacks the printer: it may be a new one, which knows the printer by another name. */
  | { kind: "uninstalled"; counter: Counter; way: string };

interface Printed {
  /** The till to ask for the station's tickets. Without one they wait until somebody has a till print them. */
  counter?: Counter;
  troubles: Trouble[];
}

/** A ticket can be for a printer of which no more is known than its id. */
type Station = Pick<KitchenPrintV2Printer, "id"> & Partial<KitchenPrintV2Printer>;

/**
 * A printer's tickets go to the tills that were set up for it. Where there is none, one that nobody has set up at all takes
 * them: it may just be out of its box. While these are off, any other till takes the tickets of a printer that is in the
 * network. In both cases it is one that can print at all.
 */
export function whoPrints(printer: Station, counters: readonly Counter[]): Printed {
  const isSetUp = ({ bindings }: Counter) => bindings.bindings.length > 0;
  const isTicked = (counter: Counter) => bindingOf(counter, printer)?.enabled === true;
  const tills = counters.filter(({ isTill }) => isTill);
  // the printer is plugged in where it was ticked last: a computer that was repaired meanwhile still has its older tick
  const chosenAt = (counter: Counter) => bindingOf(counter, printer)?.chosenAt ?? 0;
  const ticked = tills.filter(isTicked).sort((one, other) => chosenAt(other) - chosenAt(one));
  const able = tillsThatPrint(tills);
  const fresh = able.filter((till) => !isSetUp(till));
  const usual = ticked.length > 0 ? ticked : fresh;
  // first those that print already: one that nobody has set up may be a tablet without any way to a printer. One that was set
  // up without any printer comes last
  const isPrinting = (till: Counter) => isSetUp(till) && printsAny(till.bindings);
  const standIns =
    usual.length > 0 && isInNetwork(printer) ? [...able.filter(isPrinting), ...fresh, ...able] : [];
  const counter = [...usual, ...standIns].find(({ isOff }) => !isOff) ?? usual[0];
  if (!counter) return { troubles: counters.length > 0 ? [{ kind: "unprinted" }] : [] };
  const isGuess = printer.connectionType === "usb" && ticked.length === 0 && counters.some(isSetUp);
  const isMissed = counter.isOff && tills.some(({ isOff }) => !isOff);
  return {
    counter,
    troubles: [
      ...(isGuess ? [{ kind: "unprinted" } as const] : []),
      ...(isMissed ? [{ kind: "off", counter } as const] : []),
      ...(ticked.length > 0 ? ticked : [counter])
        .flatMap((till) => troubleAt(till, printer) ?? [])
        // what another till prints by now, this one need not reach
        .filter((trouble) => trouble.kind !== "uninstalled" || trouble.counter === counter),
    ],
  };
}

/**
 * The tills that can be asked for what was not ticked there. One whose print service never answered may be a tablet that only
 * takes orders: it is asked while no other one is on.
 */
export function tillsThatPrint(tills: readonly Counter[]): readonly Counter[] {
  const proven = tills.filter(({ hasPrintService }) => hasPrintService);
  return proven.some(({ isOff }) => !isOff) ? proven : tills;
}

const bindingOf = ({ bindings }: Counter, { id }: Station) =>
  bindings.bindings.find(({ printerId }) => printerId === id);

function troubleAt(counter: Counter, printer: Station): Trouble | undefined {
  if (!isKnown(printer)) return undefined;
  const binding = bindingOf(counter, printer);
  const here = printerHere(printer, counter.bindings) ?? printer;
  const way = wayTo(here);
  if (way === "") return { kind: "unnamed", counter };
  if (binding && isOutdated(binding, printer) && way !== wayTo(printer)) return { kind: "old", counter, way };
  const isMissing = here.connectionType === "usb" && counter.installed?.includes(way) === false;
  return isMissing ? { kind: "uninstalled", counter, way } : undefined;
}

const isKnown = (printer: Station): printer is KitchenPrintV2Printer => printer.connectionType !== undefined;

/** Whether the printer was replaced since somebody chose it at this counter. */
export const isOutdated = (
  { chosenAt = 0 }: Pick<PanelPrintV2Binding, "chosenAt">,
  { replacedAt = 0 }: KitchenPrintV2Printer,
) => chosenAt < replacedAt;

/** The printer as a counter reaches it; nothing where it cannot print there. */
export function printerHere(
  printer: KitchenPrintV2Printer,
  bindings: PanelPrintV2DeviceConfig,
): KitchenPrintV2Printer | undefined {
  // a counter without a tick for the printer prints there only while those that have one are off
  return printerOnDevice([printer], bindings, printer.id) ?? (isInNetwork(printer) ? printer : undefined);
}

/**
 * On which printers a ticket comes out: on its own one, or, where that was deleted, on those that have taken over its groups
 * since. For groups that they had before, they got tickets of their own.
 */
export function printersFor(
  job: Partial<PrintJob>,
  printers: readonly KitchenPrintV2Printer[],
): KitchenPrintV2Printer[] {
  const id = kv2PrinterIdFromJob(job);
  const own = printers.find((printer) => printer.id === id);
  const { orderPayload } = job;
  if (own) return [own];
  if (id === "" || !orderPayload) return [];
  if (orderPayload.__kitchenMain) return printers.slice(0, 1);
  return printers
    .map((printer) => {
      const groupIds = printer.groupIds.filter((group) => beganToTake(printer, group) > missedAt(job));
      return { ...printer, isMain: false, groupIds };
    })
    .filter((printer) => hasContentFor(orderPayload, printer));
}

/**
 * A station's ticket whose printer was deleted, and no other takes its dishes yet. Somebody may be about to add it: many save
 * in between.
 */
export function isWithoutStation(
  job: Partial<PrintJob>,
  printers: readonly KitchenPrintV2Printer[],
): boolean {
  const { orderPayload } = job;
  if (orderPayload?.__kitchenMain !== false || printers.length === 0) return false;
  const isTaken = ({ isMain, groupIds }: KitchenPrintV2Printer) =>
    hasContentFor(orderPayload, {
      isMain: false,
      groupIds: groupIds.filter((group) => !isMain || group !== GROUP_ALL_ID),
    });
  return printersFor(job, printers).length === 0 && !printers.some(isTaken);
}

/**
 * Whether a till that was set up as `own` says prints a ticket when it is asked for it. It also ends the ticket of a printer
 * that is gone, where another one was asked for the same dishes since.
 */
export function canPrint(
  job: Partial<PrintJob>,
  printers: readonly KitchenPrintV2Printer[],
  own: PanelPrintV2DeviceConfig | undefined,
): boolean {
  if (!own) return false;
  const found = printersFor(job, printers);
  if (isWithoutStation(job, printers)) return false;
  if (found.length === 0) return printers.length > 0 || mayPrintJob(own, job);
  return found.every((printer) => printerHere(printer, own));
}

/** Whether a till prints a ticket that nobody was asked for: its printer is ticked there, or nobody has set the till up. */
export function printsUnasked(
  job: Partial<PrintJob>,
  printers: readonly KitchenPrintV2Printer[],
  own: PanelPrintV2DeviceConfig | undefined,
): boolean {
  const isChosen = ({ id }: Station) => own !== undefined && mayPrintJob(own, { kv2PrinterId: id });
  return canPrint(job, printers, own) && printersFor(job, printers).every(isChosen);
}

/** The printers for which a ticket waits, also where the branch has none for it any more. */
export function stationsFor(job: Partial<PrintJob>, printers: readonly KitchenPrintV2Printer[]): Station[] {
  const found = printersFor(job, printers);
  return found.length > 0 ? found : [{ id: kv2PrinterIdFromJob(job) }];
}

/**
 * Which counter prints a ticket that has failed or waits; nothing while that is not known. It stays with the one that was
 * asked for it, unless that is off, or another one was set up for its printer since.
 */
export function counterFor(
  job: Partial<PrintJob>,
  printers: readonly KitchenPrintV2Printer[],
  counters: readonly Counter[],
): Counter | undefined {
  const asked = counters.find(({ id }) => id === job.targetDeviceId);
  if (kv2PrinterIdFromJob(job) === "") return asked;
  const [station] = stationsFor(job, printers);
  return station && whoPrints(station, asked ? [asked, ...counters] : counters).counter;
}

/** What the branch's kitchen has. */
export interface Kitchen {
  printers: readonly KitchenPrintV2Printer[];
  counters: readonly Counter[];
  /** The groups to which the menu sends something; missing where the menu was not read. */
  groups?: readonly string[];
  /** The same with those of photo menus, once all menus were read: to a station that is not among them nothing goes. */
  named?: readonly string[] | undefined;
  now: number;
}

/** Why the kitchen gets no tickets, or not all of them, and what to do; empty when it gets them all. */
export function gapsIn({ printers, counters, groups = [], named, now }: Kitchen): string {
  /** What somebody has to do at one place is one sentence, for however many printers. */
  const found = new Map<string, { trouble: Trouble; names: string[] }>();
  for (const printer of printers) {
    for (const trouble of whoPrints(printer, counters).troubles) {
      const place = trouble.kind === "unprinted" ? "" : trouble.counter.id;
      const way = "way" in trouble ? ` on "${trouble.way}"` : "";
      const { names } = found.get(trouble.kind + place) ?? { names: [] };
      found.set(trouble.kind + place, { trouble, names: [...names, `"${printer.name}"${way}`] });
    }
  }
  const untaken = untakenGroups(printers, groups).map((group) => `"${groupName(group)}"`);
  const idle = named ? idleStations(printers, named).map(({ name }) => `"${name}"`) : [];
  return [
    ...[...found.values()].map(({ trouble, names }) => sentenceOf(trouble, names.join(", "), now)),
    ...(untaken.length > 0
      ? [`No printer takes what the menu sends to ${untaken.join(", ")}: tick it at one.`]
      : []),
    ...(idle.length > 0
      ? [
          `No dish goes to ${idle.join(", ")} yet: tick it under "Extra Printers" in the dish's or its category's form.`,
        ]
      : []),
  ].join(" ");
}

function sentenceOf(trouble: Trouble, names: string, now: number): string {
  switch (trouble.kind) {
    case "unprinted":
      return `No counter prints ${names} yet: tick it under "Device printers".`;
    case "unnamed":
      return `${trouble.counter.name} has no printer for ${names} yet: pick one.`;
    case "uninstalled":
      return `${trouble.counter.name} prints ${names}, which is not installed there: check the cable, or choose another one under "Device printers".`;
    case "old":
      return `${trouble.counter.name} still prints ${names}: choose the new one under "Device printers".`;
    case "off":
      return `${offSince(trouble.counter, now)}, is to print ${names}. To print it elsewhere, plug it in there and tick it under "Device printers".`;
  }
}

/** "Front counter, which has been off since 7:10 PM" */
export function offSince({ name, seenAt }: Counter, now: number): string {
  const isToday = dayKey(seenAt) === dayKey(now);
  const day = isToday ? {} : ({ month: "short", day: "numeric" } as const);
  const time = new Date(seenAt).toLocaleString("en-US", { ...day, hour: "numeric", minute: "2-digit" });
  return `${name}, which has been off since ${time}`;
}

/** A station was deleted, or added again under another name, and the menu's dishes still go to the former one. */
function untakenGroups(printers: readonly KitchenPrintV2Printer[], groups: readonly string[]): string[] {
  const taken = printers.flatMap(({ groupIds }) => groupIds);
  const hasStations = printers.some(({ groupIds }) => !groupIds.includes(GROUP_ALL_ID));
  // what an older menu calls "Bar Printer" is listed as "barprinter", and goes to the station "bar_printer"
  const isTaken = (group: string) => taken.some((id) => id === group || id.replaceAll("_", "") === group);
  return hasStations ? groups.filter((group) => !isTaken(group)) : [];
}

/** Stations to which the menu sends nothing. One without any group was switched off so. */
const idleStations = (printers: readonly KitchenPrintV2Printer[], named: readonly string[]) =>
  printers.filter(
    ({ isMain, groupIds }) =>
      !isMain &&
      groupIds.length > 0 &&
      !groupIds.some((group) => group === GROUP_ALL_ID || named.includes(group)),
  );
