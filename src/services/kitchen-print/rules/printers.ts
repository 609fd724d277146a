import { readNumber } from "../../../base/money";
import { asRecord, isRecord, recordOf, textOf, wordOf } from "../../../base/text";
import { MINUTE } from "../../../base/time";
import { type RouteLanguageMode, sanitizeRouteLanguageMode } from "../../printing/rules/language";
import {
  type ConnectionType,
  type ContentSwitch,
  type PrinterConfig,
  type PrinterProfile,
  paperOf,
  type SectionKey,
} from "../../printing/rules/printer-config";
import { wholeBetween } from "../../printing/rules/text";

/** A kitchen printer of the branch: what it prints of an order, and how. Each counter may reach it in its own way. */
export interface KitchenPrintV2Printer {
  id: string;
  name: string;
  /** Prints every order whole. */
  isMain: boolean;
  fontPt: number;
  outputMode: "raw" | "gdi";
  connectionType: ConnectionType;
  printerName: string;
  ipAddress: string;
  port: number;
  copies: number;
  languageMode: RouteLanguageMode;
  /** What the menu sends to one of these groups, it prints. */
  groupIds: string[];
  /** Since when the printer takes a group. One that it always had is not listed. */
  takesSince?: { group: string; at: number }[];
  /**
   * When the printer was last given another cable, name or address: a counter that has its own may still print on the former
   * one.
   */
  replacedAt?: number;
  /** Since when the branch prints in its kitchen, noted on the main printer. `beganToPrint()` also knows older notes. */
  branchSince?: number;
  /** Since when no printer takes a group that one took before, noted on the main printer. */
  untaken?: { group: string; at: number }[];
  leftShiftChars: number;
  advance: KitchenPrintV2Advance;
  profileId: string;
  fontFamily?: string;
  /** Nothing where nobody has chosen it: then each device goes by what it was once set to. */
  paperWidth?: number;
  paperColumns?: number;
}

export const GROUP_ALL_ID = "__all__";
/** The group of the menu's entries that go to the main printer alone. No printer takes it. */
export const NO_EXTRA_GROUP_ID = "__no_extra_print__";
export const CONNECTION_TYPES = ["usb", "network", "networkandroid", "panel"] as const;
export const OUTPUT_MODES = ["raw", "gdi"] as const;
export const DEFAULT_FONT_FAMILY = "Tahoma";
export const DEFAULT_FONT_PT = 12;
export const FONT_FAMILIES = [
  "Tahoma",
  "Consolas",
  "Arial",
  "Segoe UI",
  "Calibri",
  "Verdana",
  "Courier New",
  "Times New Roman",
  "Helvetica Rounded Bold",
  "Arial Rounded MT Bold",
  "Trebuchet MS",
];
export const PROFILE_PREFIX = "kv2_";

interface AdvanceField {
  on: boolean;
  /** Percent. */
  scale: number;
  bold: boolean;
  /** Cannot be taken off the ticket. */
  always: boolean;
}

const field = (scale: number, { on = true, bold = false, always = false } = {}): AdvanceField => {
  return { on, scale, bold, always };
};

/** The sections of a ticket. */
export const DEFAULT_ADVANCE = {
  printerName: field(80),
  restaurantName: field(100, { bold: true }),
  restaurantAddress: field(100),
  restaurantPhone: field(100),
  itemPrice: field(80),
  modifierPrice: field(70),
  paymentInfo: field(100),
  customerName: field(100),
  customerInfo: field(100),
  primaryLanguage: field(100),
  secondLanguage: field(100),
  orderNotes: field(100),
  dateTime: field(60, { always: true }),
  orderNumber: field(100, { bold: true, always: true }),
  orderType: field(100, { bold: true, always: true }),
};

export type AdvanceSection = keyof typeof DEFAULT_ADVANCE;
export type KitchenPrintV2Advance = Record<AdvanceSection, AdvanceField>;

const SECTIONS = Object.keys(DEFAULT_ADVANCE) as AdvanceSection[];

const forSections = <Value>(make: (section: AdvanceSection) => Value) =>
  Object.fromEntries(SECTIONS.map((section) => [section, make(section)])) as Record<AdvanceSection, Value>;

/** What older devices stored has four switches only. */
const OLDER_SWITCHES: Record<string, AdvanceSection[]> = {
  showRestaurantHeader: ["restaurantName", "restaurantAddress", "restaurantPhone"],
  showCustomerInfo: ["customerName", "customerInfo"],
  showItemPrices: ["itemPrice"],
  showOrderNotes: ["orderNotes"],
};

export function sanitizeAdvance(raw?: unknown): KitchenPrintV2Advance {
  const stored = recordOf(raw);
  const isCurrent = Boolean(stored.printerName || stored.restaurantName || stored.itemPrice);
  const off = new Set(
    Object.entries(OLDER_SWITCHES).flatMap(([name, sections]) => (stored[name] === false ? sections : [])),
  );
  return forSections((section) => {
    const usual = DEFAULT_ADVANCE[section];
    if (!isCurrent) return { ...usual, on: !off.has(section) };
    const own = recordOf(stored[section]);
    const scale = readNumber(own.scale);
    return {
      on: usual.always || own.on !== false,
      scale: scale === undefined ? usual.scale : Math.min(300, Math.max(50, Math.round(scale))),
      bold: own.bold === true || (usual.bold && own.bold !== false),
      always: usual.always,
    };
  });
}

/** A station reads what to cook, not where the restaurant is and what it charges. */
export function defaultAdvanceForExtraPrinter(): KitchenPrintV2Advance {
  const off: AdvanceSection[] = [
    "restaurantAddress",
    "restaurantPhone",
    "itemPrice",
    "modifierPrice",
    "customerInfo",
    "paymentInfo",
  ];
  return forSections((section) => ({ ...DEFAULT_ADVANCE[section], on: !off.includes(section) }));
}

export const newPrinterId = (now: number) => `printer-${now}`;

/** A printer group's id as it is stored; empty for a text that can be none. */
export function normalizeGroupId(raw: unknown): string {
  const id = wordOf(raw).replace(/[^a-z0-9_-]/g, "");
  return id.length >= 2 && id.length <= 40 ? id : "";
}

export function normalizeGroupIds(raw: unknown): string[] {
  const ids = Array.isArray(raw) ? raw.map(normalizeGroupId) : [];
  return [...new Set(ids)].filter((id) => id !== "");
}

/**
 * The groups that a dish goes to. Older menus name one as people write it: what such a menu calls "Bar Printer" is a group
 * "barprinter", and the station of that name takes "bar_printer".
 */
export function groupsNamedBy(routes: readonly string[] = []): string[] {
  return normalizeGroupIds(routes.flatMap((route) => [route, route.trim().replace(/\s+/g, "_")]));
}

export function normalizeConnection(raw: unknown): ConnectionType {
  const connection = wordOf(raw);
  if (["android", "tcp", "networkandroid"].includes(connection)) return "networkandroid";
  return connection === "network" ? "network" : "usb";
}

export const outputModeForConnection = (connection: unknown) =>
  normalizeConnection(connection) === "usb" ? "gdi" : "raw";

export const sanitizeLeftShiftChars = (raw: unknown) => wholeBetween(raw, 0, 16, 0);

/** The font of a printer: the usual one where none is stored. One that the forms do not offer stays. */
export function normalizeFontFamily(raw: unknown): string {
  const name = textOf(raw) || DEFAULT_FONT_FAMILY;
  return FONT_FAMILIES.includes(name) ? name : name.slice(0, 48);
}

export const portOf = (raw: unknown) => {
  const port = readNumber(raw) ?? 0;
  return port > 0 ? port : 9100;
};

type Way = Pick<KitchenPrintV2Printer, "connectionType" | "printerName" | "ipAddress" | "port">;

/** By what a printer is reached: its name on a computer, or its address in the network. Empty where nobody has said so. */
export function wayTo({ connectionType, printerName, ipAddress, port }: Way): string {
  if (connectionType === "usb") return printerName;
  return ipAddress && port !== 9100 ? `${ipAddress}:${port}` : ipAddress;
}

/** Whether every counter can reach the printer. */
export const isInNetwork = ({ connectionType = "usb", ipAddress = "" }: Partial<Way>) =>
  connectionType !== "usb" && ipAddress !== "";

/** `place` is the printer's place in the branch's list, from 1: the first one is the main printer. */
export function sanitizePrinter(row: Record<string, unknown>, place: number): KitchenPrintV2Printer {
  const id = textOf(row.id) || `printer-${place}`;
  const isMain = place === 1 || row.isMain === true;
  const connectionType = normalizeConnection(row.connectionType);
  const family = normalizeFontFamily(row.fontFamily || row.gdiFontFamily);
  const paperWidth = readNumber(row.paperWidth);
  const groupIds = normalizeGroupIds(row.groupIds).filter((group) => group !== NO_EXTRA_GROUP_ID);
  return {
    id,
    name: row.name ? textOf(row.name).slice(0, 64) || id : `Printer ${place}`,
    isMain,
    fontPt: fontPtOf(row),
    outputMode: outputModeForConnection(connectionType),
    connectionType,
    printerName: textOf(row.printerName),
    ipAddress: textOf(row.ipAddress),
    port: portOf(row.port),
    copies: wholeBetween(row.copies, 1, 5, 1),
    languageMode: sanitizeRouteLanguageMode(row.languageMode),
    groupIds: isMain ? withAll(groupIds) : groupIds,
    leftShiftChars: sanitizeLeftShiftChars(row.leftShiftChars),
    advance: sanitizeAdvance(row.advance),
    profileId: textOf(row.profileId) || profileIdForPrinter({ id }),
    ...(Array.isArray(row.takesSince) && { takesSince: row.takesSince }),
    ...(typeof row.replacedAt === "number" && { replacedAt: row.replacedAt }),
    ...(typeof row.branchSince === "number" && { branchSince: row.branchSince }),
    ...(Array.isArray(row.untaken) && { untaken: row.untaken }),
    ...(family !== DEFAULT_FONT_FAMILY && { fontFamily: family }),
    ...(paperWidth && paperOf({ paperWidth, paperColumns: readNumber(row.paperColumns) }).paper),
  };
}

const withAll = (groupIds: readonly string[]) => [...new Set([GROUP_ALL_ID, ...groupIds])];

function fontPtOf(row: Record<string, unknown>): number {
  const stored = row.fontPt ?? row.fontSize ?? row.gdiFontSize;
  const isSaid = stored !== undefined && stored !== null && String(stored).trim() !== "";
  const scale = Math.min(300, Math.max(50, Math.round(readNumber(row.fontScale) ?? 100)));
  const points = isSaid ? (readNumber(stored) ?? DEFAULT_FONT_PT) : (DEFAULT_FONT_PT * scale) / 100;
  return Math.min(120, Math.max(4, Math.round(points * 2) / 2));
}

/** The printers of a branch as they are stored: at least one, and the first prints everything. */
export function sanitizePrinters(raw: unknown): KitchenPrintV2Printer[] {
  const rows = Array.isArray(raw) ? raw : [];
  const printers = rows.flatMap((row, at) => (isRecord(row) ? [sanitizePrinter(row, at + 1)] : []));
  const [first = sanitizePrinter({ id: "main", name: "Kitchen Main" }, 1), ...others] = printers;
  return [{ ...first, isMain: true, groupIds: withAll(first.groupIds) }, ...others];
}

export function profileIdForPrinter({ id, profileId }: { id?: string; profileId?: string }): string {
  return textOf(profileId) || PROFILE_PREFIX + (normalizeGroupId(id) || id || "main");
}

/**
 * What one person changed in the list, put into the list as it stands by now: what somebody else has added or changed
 * meanwhile stays, also at the same printer.
 */
export function mergePrinters(
  before: readonly KitchenPrintV2Printer[],
  mine: readonly KitchenPrintV2Printer[],
  stored: readonly KitchenPrintV2Printer[],
): KitchenPrintV2Printer[] {
  const named = (list: readonly KitchenPrintV2Printer[], id: string) => list.find((one) => one.id === id);
  const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);
  const kept = mine.flatMap((printer) => {
    const [known, there] = [before, stored].map((list) => named(list, printer.id));
    if (isSame(known, printer)) return there ?? [];
    if (!known || !there) return printer;
    const fields = Object.keys({ ...known, ...printer }) as (keyof KitchenPrintV2Printer)[];
    const changed = fields.filter((field) => !isSame(known[field], printer[field]));
    return { ...there, ...Object.fromEntries(changed.map((field) => [field, printer[field]])) };
  });
  const added = stored.filter(({ id }) => !named(before, id) && !named(mine, id));
  return [...kept, ...added];
}

/** Since when the printer takes a group; 0 for one that it always had. */
export function beganToTake({ takesSince = [] }: KitchenPrintV2Printer, group: string): number {
  return takesSince.find((since) => since.group === group)?.at ?? 0;
}

/** When the branch began to print in its kitchen; 0 for always. An older program has noted it with the main one's groups. */
export function beganToPrint([main]: readonly KitchenPrintV2Printer[]): number {
  return main ? (main.branchSince ?? beganToTake(main, GROUP_ALL_ID)) : 0;
}

/** The groups that no printer takes any more, each with since when. */
function groupsLeft(
  printers: readonly KitchenPrintV2Printer[],
  stored: readonly KitchenPrintV2Printer[],
  now: number,
): { group: string; at: number }[] {
  const groupsOf = (list: typeof printers) => new Set(list.flatMap(({ groupIds }) => groupIds));
  const taken = groupsOf(printers);
  const left = [...groupsOf(stored)].map((group) => ({ group, at: now }));
  return [...(stored[0]?.untaken ?? []), ...left].filter(({ group }) => !taken.has(group));
}

/**
 * Notes which groups are new to each printer, as others are making already what was ordered before, and which printers were
 * replaced.
 */
export function withNews(
  printers: readonly KitchenPrintV2Printer[],
  stored: readonly KitchenPrintV2Printer[],
  now: number,
): KitchenPrintV2Printer[] {
  // a new main printer takes over what the former one was told to make
  const branchSince = stored.length > 0 ? beganToPrint(stored) : now;
  const untaken = groupsLeft(printers, stored, now);
  /** Many delete a printer, save, and add the next one then: that makes what was ordered in between. */
  const beginOf = (group: string) => {
    const at = stored[0]?.untaken?.find((each) => each.group === group)?.at;
    return at !== undefined && now - at < 10 * MINUTE ? at : now;
  };
  return printers.map((printer, at) => {
    const own = stored.find(({ id }) => id === printer.id);
    const takesSince = printer.groupIds
      .map((group) => ({
        group,
        at: own?.groupIds.includes(group) ? beganToTake(own, group) : beginOf(group),
      }))
      .filter(({ at }) => at > 0);
    const replacedAt = own && wayTo(own) !== wayTo(printer) ? now : own?.replacedAt;
    const { takesSince: _, branchSince: __, replacedAt: ___, untaken: ____, ...others } = printer;
    return {
      ...others,
      ...(replacedAt && { replacedAt }),
      ...(takesSince.length > 0 && { takesSince }),
      ...(at === 0 && { branchSince, ...(untaken.length > 0 && { untaken }) }),
    };
  });
}

/** What the printing engine calls the switches and the sizes of each section. */
const ON_PAPER: Record<AdvanceSection, [switches: ContentSwitch[], sizes: SectionKey[]]> = {
  printerName: [["showPrinterName"], ["showPrinterName"]],
  restaurantName: [["showRestaurantName"], ["showRestaurantName"]],
  restaurantAddress: [["showRestaurantAddress"], ["showRestaurantAddress"]],
  restaurantPhone: [["showRestaurantPhone"], ["showRestaurantPhone"]],
  itemPrice: [["showItemPrices"], ["showItemPrices"]],
  modifierPrice: [["showModifierPrices"], ["showModifierPrices", "showModifiers"]],
  paymentInfo: [
    ["showPaymentMethod", "showTotals"],
    ["showPaymentMethod", "showTotals"],
  ],
  customerName: [["showCustomerName"], ["showCustomerName"]],
  customerInfo: [["showCustomerPhone"], ["showCustomerPhone"]],
  primaryLanguage: [["showItems"], ["showItems"]],
  secondLanguage: [["showKv2SecondLanguage"], ["kv2SecondLanguage"]],
  orderNotes: [["showOrderNotes"], ["showOrderNotes"]],
  dateTime: [["showDate"], ["showDate"]],
  orderNumber: [["showOrderNumber"], ["showOrderNumber"]],
  orderType: [["showOrderType"], ["showOrderType"]],
};

/** The printer as the printing engine knows printers. What it was once set to elsewhere, such as its paper, stays. */
export function engineProfile(
  printer: KitchenPrintV2Printer,
  stored?: Partial<PrinterProfile>,
): PrinterConfig & { id: string } {
  const { advance, fontPt, connectionType } = printer;
  const isDriven = outputModeForConnection(connectionType) === "gdi";
  const maps = {
    content: { ...stored?.content, showModifiers: true, kitchenStyle: true },
    contentFontSize: { ...stored?.contentFontSize },
    contentFontWeight: { ...stored?.contentFontWeight },
  };
  for (const section of SECTIONS) {
    const { on, scale, bold } = advance[section];
    const [switches, sizes] = ON_PAPER[section];
    for (const name of switches) maps.content[name] = on;
    for (const name of sizes) {
      maps.contentFontSize[name] = scale;
      maps.contentFontWeight[name] = bold || section === "restaurantName" ? "bold" : "normal";
    }
  }
  const points = Math.min(800, Math.max(50, Math.round((fontPt / 12) * 100)));
  return {
    restaurantName: "",
    restaurantAddress: "",
    restaurantPhone: "",
    wsUrl: "",
    contentMarginChars: 1,
    // the device's own print service
    proxyUrl: "",
    ...stored,
    id: profileIdForPrinter(printer),
    name: printer.name,
    enabled: true,
    template: "kitchen_ticket",
    connectionType,
    printerName: connectionType === "usb" ? printer.printerName : "",
    ipAddress: printer.ipAddress,
    port: portOf(printer.port),
    outputMode: isDriven ? "gdi" : "raw",
    fontScale: isDriven ? 100 : points,
    fontSize: 12,
    gdiFontFamily: normalizeFontFamily(printer.fontFamily || stored?.gdiFontFamily),
    gdiFontSize: fontPt,
    paperWidth: printer.paperWidth ?? stored?.paperWidth ?? 80,
    ...(printer.paperColumns && { paperColumns: printer.paperColumns }),
    leftShiftChars: sanitizeLeftShiftChars(printer.leftShiftChars),
    autoPrint: false,
    __kv2ReceiptLayout: true,
    ...maps,
  };
}

/** The kitchen printers in a branch's settings; nothing where no list was ever stored. An empty list counts as stored. */
export function printersIn(settings: unknown): KitchenPrintV2Printer[] | undefined {
  const stored = asRecord(settings);
  return stored && "kitchenPrintV2Printers" in stored
    ? sanitizePrinters(stored.kitchenPrintV2Printers)
    : undefined;
}
