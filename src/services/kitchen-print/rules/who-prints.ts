import { dayKey, readTime } from "../../../base/time";
import {
  kv2PrinterIdFromJob,
  mayPrintJob,
  type PanelPrintV2Binding,
  type PanelPrintV2DeviceConfig,
  printerOnDevice,
} from "./bindings";
import type { PrintJob } from "./job";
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
  /** It takes money, so its screen prints. One for menus or for orders alone may never do so. */
  isTill: boolean;
  isOff: boolean;
  /** When it last told of itself. */
  seenAt: number;
}

export type Trouble =
  /** No till prints it, or it is plugged in at one and its tickets go to another, which nobody has set up. */
  | { kind: "unprinted" }
  /** It is plugged in at a till that is off, while others are on. */
  | { kind: "off"; counter: Counter }
  /** The printer was replaced, and this till has not heard of the new one. */
  | { kind: "old"; counter: Counter; way: string }
  /** This till does not know on which printer. */
  | { kind: "unnamed"; counter: Counter };

interface Printed {
  /** Whom to ask for its tickets; nothing where that would be in vain. */
  counter?: Counter;
  troubles: Trouble[];
}

/** A ticket can be for a printer of which no more is known than its id. */
type Station = Pick<KitchenPrintV2Printer, "id"> & Partial<KitchenPrintV2Printer>;

/**
 * Those tills print for a printer that were set up for it; one that nobody has set up only where there is none, as it may
 * just be out of its box. While they are off, any other till takes the tickets of a printer that is in the network.
 */
export function whoPrints(printer: Station, counters: readonly Counter[]): Printed {
  const isSetUp = ({ bindings }: Counter) => bindings.bindings.length > 0;
  const isTicked = (counter: Counter) => bindingOf(counter, printer)?.enabled === true;
  const tills = counters.filter(({ isTill }) => isTill);
  // it was plugged in there last, and a repaired computer still has its tick
  const chosenAt = (counter: Counter) => bindingOf(counter, printer)?.chosenAt ?? 0;
  const ticked = tills.filter(isTicked).sort((one, other) => chosenAt(other) - chosenAt(one));
  const fresh = tills.filter((till) => !isSetUp(till));
  const usual = ticked.length > 0 ? ticked : fresh;
  const standIns = ticked.length > 0 && isInNetwork(printer) ? [...fresh, ...tills] : [];
  const counter = [...usual, ...standIns].find(({ isOff }) => !isOff) ?? usual[0];
  if (!counter) {
    // what shows the menu now may be a till again, and nobody else could print it
    const other = counters.find(isTicked) ?? counters.find((each) => !isSetUp(each));
    return { ...(other && { counter: other }), troubles: counters.length > 0 ? [{ kind: "unprinted" }] : [] };
  }
  const isGuess = printer.connectionType === "usb" && ticked.length === 0 && counters.some(isSetUp);
  const isMissed = counter.isOff && tills.some(({ isOff }) => !isOff);
  return {
    counter,
    troubles: [
      ...(isGuess ? [{ kind: "unprinted" } as const] : []),
      ...(isMissed ? [{ kind: "off", counter } as const] : []),
      ...(ticked.length > 0 ? ticked : [counter]).flatMap((till) => troubleAt(till, printer) ?? []),
    ],
  };
}

const bindingOf = ({ bindings }: Counter, { id }: Station) =>
  bindings.bindings.find(({ printerId }) => printerId === id);

function troubleAt(counter: Counter, printer: Station): Trouble | undefined {
  if (!isKnown(printer)) return undefined;
  const binding = bindingOf(counter, printer);
  const way = wayTo(printerHere(printer, counter.bindings) ?? printer);
  if (way === "") return { kind: "unnamed", counter };
  return binding && isOutdated(binding, printer) && way !== wayTo(printer)
    ? { kind: "old", counter, way }
    : undefined;
}

const isKnown = (printer: Station): printer is KitchenPrintV2Printer => printer.connectionType !== undefined;

/** The printer was replaced since somebody chose it there. */
export const isOutdated = (
  { chosenAt = 0 }: Pick<PanelPrintV2Binding, "chosenAt">,
  { replacedAt = 0 }: KitchenPrintV2Printer,
) => chosenAt < replacedAt;

/** The printer as a counter reaches it; nothing where it cannot print there. */
export function printerHere(
  printer: KitchenPrintV2Printer,
  bindings: PanelPrintV2DeviceConfig,
): KitchenPrintV2Printer | undefined {
  // without a tick it prints there only while those that have one are off
  return printerOnDevice([printer], bindings, printer.id) ?? (isInNetwork(printer) ? printer : undefined);
}

/**
 * On which printers a ticket comes out: its own, or, where that was deleted, those that have taken over since what the menu
 * sent there. Of what they took before they have tickets of their own.
 */
export function printersFor(
  job: Partial<PrintJob>,
  printers: readonly KitchenPrintV2Printer[],
): KitchenPrintV2Printer[] {
  const id = kv2PrinterIdFromJob(job);
  const own = printers.find((printer) => printer.id === id);
  const { orderPayload, requestedAt } = job;
  if (own) return [own];
  if (id === "" || !orderPayload) return [];
  if (orderPayload.__kitchenMain) return printers.slice(0, 1);
  const askedAt = readTime(requestedAt) ?? 0;
  return printers
    .map((printer) => {
      const groupIds = printer.groupIds.filter((group) => beganToTake(printer, group) > askedAt);
      return { ...printer, isMain: false, groupIds };
    })
    .filter((printer) => hasContentFor(orderPayload, printer));
}

/**
 * Whether a till that was set up so prints a ticket when it is asked for it. One of a printer that is gone for good it
 * takes, too, and says so.
 */
export function canPrint(
  job: Partial<PrintJob>,
  printers: readonly KitchenPrintV2Printer[],
  own: PanelPrintV2DeviceConfig | undefined,
): boolean {
  if (!own) return false;
  const found = printersFor(job, printers);
  if (found.length === 0) return printers.length > 0 || mayPrintJob(own, job);
  return found.every((printer) => printerHere(printer, own));
}

/** Whether it can print one that another till was asked for: one that is plugged in only where it was ticked. */
export function canTakeOver(
  job: Partial<PrintJob>,
  printers: readonly KitchenPrintV2Printer[],
  own: PanelPrintV2DeviceConfig | undefined,
): boolean {
  const isTicked = ({ id }: Station) => own?.bindings.some((each) => each.enabled && each.printerId === id);
  return stationsFor(job, printers).every((printer) => isTicked(printer) || isInNetwork(printer));
}

/** The same for whom a ticket waits, also where the branch has no such printer. */
export function stationsFor(job: Partial<PrintJob>, printers: readonly KitchenPrintV2Printer[]): Station[] {
  const found = printersFor(job, printers);
  return found.length > 0 ? found : [{ id: kv2PrinterIdFromJob(job) }];
}

/** What the branch's kitchen has. */
export interface Kitchen {
  printers: readonly KitchenPrintV2Printer[];
  counters: readonly Counter[];
  /** To which the menu sends something, where the menu was read. */
  groups?: readonly string[];
  now: number;
}

/** Why the kitchen gets no tickets, or not all of them, and what to do; empty when it does. */
export function gapsIn({ printers, counters, groups = [], now }: Kitchen): string {
  const found = printers.map((printer) => ({ name: `"${printer.name}"`, ...whoPrints(printer, counters) }));
  const unprinted = found.filter(({ troubles }) => troubles.some(({ kind }) => kind === "unprinted"));
  const untaken = untakenGroups(printers, groups).map((group) => `"${groupName(group)}"`);
  return [
    unprinted.length > 0 &&
      `No counter prints ${unprinted.map(({ name }) => name).join(", ")} yet: tick it under "Device printers".`,
    ...found.flatMap(({ name, troubles }) => troubles.map((trouble) => sentenceOf(trouble, name, now))),
    untaken.length > 0 && `No printer takes what the menu sends to ${untaken.join(", ")}: tick it at one.`,
  ]
    .filter(Boolean)
    .join(" ");
}

function sentenceOf(trouble: Trouble, printer: string, now: number): string {
  switch (trouble.kind) {
    case "unprinted":
      return "";
    case "unnamed":
      return `${trouble.counter.name} has no printer for ${printer} yet: pick one.`;
    case "old":
      return `${trouble.counter.name} still prints ${printer} on "${trouble.way}": choose the new one under "Device printers".`;
    case "off":
      return `${printer} is printed by ${offSince(trouble.counter, now)}. To print it elsewhere, plug it in there and tick it under "Device printers".`;
  }
}

/** "Front counter, which is off since 7:10 PM" */
export function offSince({ name, seenAt }: Counter, now: number): string {
  const isToday = dayKey(seenAt) === dayKey(now);
  const day = isToday ? {} : ({ month: "short", day: "numeric" } as const);
  const time = new Date(seenAt).toLocaleString("en-US", { ...day, hour: "numeric", minute: "2-digit" });
  return `${name}, which is off since ${time}`;
}

/** A station was deleted, or added again under another name, and the menu's dishes still go to the former one. */
function untakenGroups(printers: readonly KitchenPrintV2Printer[], groups: readonly string[]): string[] {
  const taken = printers.flatMap(({ groupIds }) => groupIds);
  const hasStations = printers.some(({ groupIds }) => !groupIds.includes(GROUP_ALL_ID));
  // what an older menu calls "Bar Printer" is listed as "barprinter", and goes to the station "bar_printer"
  const isTaken = (group: string) => taken.some((id) => id === group || id.replaceAll("_", "") === group);
  return hasStations ? groups.filter((group) => !isTaken(group)) : [];
}
