import { readNumber } from "../../../base/money";
import { isRecord, wordOf } from "../../../base/text";

/** The address at which the print service of the counter computer takes jobs. */
export const PRINT_SERVICE_ADDRESS = "http://127.0.0.1:17810/print";

export type ConnectionType =
  /** Raw TCP, opened by the print service. */
  | "network"
  /** A printer installed on the computer, addressed by its name. */
  | "usb"
  /** Raw TCP, opened by the Android app itself. */
  | "networkandroid";

/** How a printer is reached and what its paper looks like. Stored, so a field may be missing or of an older form. */
export interface PrinterConfig {
  enabled: boolean;
  connectionType: ConnectionType;
  /** Of an installed printer; a name wins over an address, whatever the connection type says. */
  printerName: string;
  ipAddress: string;
  port: number;
  /** Millimetres: 58 or 80. */
  paperWidth: number;
  /** Characters of normal type across the paper, for printers that have others than is usual for its width. */
  paperColumns?: number;
  /** Points, of which 12 are the printer's normal character. Older settings hold a named size. */
  fontSize: number | string;
  /** Percent, on top of every section's own size. */
  fontScale: number | string;
  /** "gdi": styled lines for the driver of an installed printer. Read by `drivesPrinter`. */
  outputMode: "raw" | "gdi";
  gdiFontFamily: string;
  gdiFontSize: number;
  autoPrint: boolean;
  restaurantName: string;
  restaurantAddress: string;
  restaurantPhone: string;
  proxyUrl: string;
  wsUrl: string;
  /** The first two characters of margin are the printer's own. */
  contentMarginChars: number;
  template: "receipt" | "kitchen_ticket";
  content: Partial<Record<ContentSwitch, boolean>>;
  /** Percent of `fontSize`, or a named size. */
  contentFontSize: Partial<Record<SectionKey, number | string>>;
  contentFontWeight: Partial<Record<SectionKey, string>>;

  /** Shown when the printer has no name of its own. */
  name?: string;
  /** Blanks before every line, for printers whose paper lies too far to the right. */
  leftShiftChars?: number;
  /** The kitchen's own columns: quantity, text, price. */
  __kv2ReceiptLayout?: boolean;
  kitchenOptionalSortConfig?: unknown;
  kitchenItemCategorySortConfig?: unknown;
}

export interface PrinterProfile extends PrinterConfig {
  id: string;
}

const SECTIONS = [
  ["showPrinterName", false, 100, "normal"],
  ["showRestaurantName", true, 150, "bold"],
  ["showRestaurantAddress", true, 100, "normal"],
  ["showRestaurantPhone", true, 100, "normal"],
  ["showDate", true, 100, "normal"],
  ["showOrderNumber", true, 100, "bold"],
  ["showOrderType", true, 100, "bold"],
  ["showCustomerName", true, 100, "normal"],
  ["showCustomerPhone", true, 100, "normal"],
  ["showItems", true, 100, "normal"],
  ["showItemPrices", true, 100, "normal"],
  ["showModifiers", true, 100, "normal"],
  ["showModifierPrices", true, 100, "normal"],
  ["showTotals", true, 100, "bold"],
  ["showPaymentMethod", true, 100, "normal"],
  ["showOrderNotes", true, 100, "normal"],
] as const;

type Section = (typeof SECTIONS)[number][0];
/** Blocks of a ticket that have a size and a weight. */
export type SectionKey = Section | "kv2SecondLanguage";
/** What a ticket shows; `kitchenStyle` prints any profile like a kitchen ticket. */
export type ContentSwitch = Section | "showKv2SecondLanguage" | "kitchenStyle";

function perSection<Value>(column: 1 | 2 | 3): Record<Section, Value> {
  return Object.fromEntries(SECTIONS.map((row) => [row[0], row[column]])) as Record<Section, Value>;
}

export const DEFAULT_PRINTER_CONFIG: PrinterConfig = {
  enabled: false,
  connectionType: "network",
  printerName: "",
  ipAddress: "",
  port: 9100,
  paperWidth: 80,
  fontSize: 12,
  fontScale: 100,
  outputMode: "raw",
  gdiFontFamily: "Consolas",
  gdiFontSize: 10,
  autoPrint: true,
  restaurantName: "",
  restaurantAddress: "",
  restaurantPhone: "",
  proxyUrl: PRINT_SERVICE_ADDRESS,
  wsUrl: "",
  contentMarginChars: 1,
  template: "receipt",
  content: { ...perSection<boolean>(1), showKv2SecondLanguage: true, kitchenStyle: false },
  contentFontSize: perSection<number>(2),
  contentFontWeight: perSection<string>(3),
};

/** The settings with every missing one at its default, also in the maps of sections. */
export function completeConfig<Config extends Partial<PrinterConfig>>(
  config: Config,
): PrinterConfig & Config {
  const defaults = DEFAULT_PRINTER_CONFIG;
  return {
    ...defaults,
    ...config,
    content: { ...defaults.content, ...config.content },
    contentFontSize: { ...defaults.contentFontSize, ...config.contentFontSize },
    contentFontWeight: { ...defaults.contentFontWeight, ...config.contentFontWeight },
  };
}

/** The profiles that every device has, all switched off until somebody sets them up. */
export function builtInProfiles(): PrinterProfile[] {
  const profile = (id: string, name: string, own: Partial<PrinterConfig> = {}): PrinterProfile => ({
    id,
    name,
    ...completeConfig(own),
  });
  return [
    profile("customer", "Customer Receipt"),
    profile("panel", "Panel Receipt"),
    profile("kitchen", "Kitchen Ticket", {
      template: "kitchen_ticket",
      fontSize: 17,
      content: {
        showRestaurantAddress: false,
        showRestaurantPhone: false,
        showItemPrices: false,
        showModifierPrices: false,
        showTotals: false,
        showPaymentMethod: false,
        kitchenStyle: true,
      },
      contentFontSize: {
        showRestaurantName: 100,
        showOrderNumber: 110,
        showOrderType: 200,
        // a cook reads what to make from a metre away
        showItems: 140,
        showModifiers: 120,
      },
      contentFontWeight: { showRestaurantName: "normal", showItems: "bold" },
    }),
    profile("kiosk1", "Kiosk 1 Receipt"),
    profile("kiosk2", "Kiosk 2 Receipt"),
    profile("kiosk3", "Kiosk 3 Receipt"),
    profile("panelapk", "Zuriz Ivere APK (Direct TCP)", { connectionType: "networkandroid" }),
  ];
}

const COMPLETION_ORDER = ["customer", "panel", "panelapk", "kitchen", "kiosk1", "kiosk2", "kiosk3"];

/** Profiles as they were stored, in any of their forms; nothing when there are none. */
export function readProfiles(stored: unknown): PrinterProfile[] | undefined {
  const within = isRecord(stored) && Array.isArray(stored.profiles) ? stored.profiles : stored;
  const list = isRecord(within) ? Object.values(within) : within;
  if (!Array.isArray(list) || list.length === 0) return undefined;
  const profiles = list.filter((entry): entry is PrinterProfile => isRecord(entry) && Boolean(entry.id));
  const builtIn = builtInProfiles();
  const missing = COMPLETION_ORDER.filter((id) => !profiles.some((profile) => profile.id === id));
  return [
    ...profiles.map((profile) => repairKitchen(completeConfig(profile))),
    ...missing.map((id) => builtIn.find((profile) => profile.id === id)!),
  ];
}

/** A kitchen cannot work without the time and the name, and needs the full width of its paper. */
function repairKitchen(profile: PrinterProfile): PrinterProfile {
  if (profile.id !== "kitchen") return profile;
  return {
    ...profile,
    contentMarginChars: Math.min(1, profile.contentMarginChars),
    content: { ...profile.content, showDate: true, showCustomerName: true, showCustomerPhone: true },
  };
}

/** The first profiles of a device that so far had a single printer: it becomes the one of the panel. */
export function profilesFromSingle(single: PrinterConfig): PrinterProfile[] {
  const profiles = builtInProfiles();
  const panel = profiles.find((profile) => profile.id === "panel")!;
  const whole = completeConfig(single);
  Object.assign(panel, {
    enabled: single.enabled === true,
    ipAddress: single.ipAddress || "",
    port: single.port || 9100,
    paperWidth: single.paperWidth || 80,
    fontSize: readNumber(single.fontSize) || 12,
    autoPrint: single.autoPrint !== false,
    restaurantName: single.restaurantName || "",
    restaurantAddress: single.restaurantAddress || "",
    restaurantPhone: single.restaurantPhone || "",
    proxyUrl: single.proxyUrl || PRINT_SERVICE_ADDRESS,
    wsUrl: single.wsUrl || "",
    template: single.template || "receipt",
    content: whole.content,
    contentFontSize: whole.contentFontSize,
    contentFontWeight: whole.contentFontWeight,
  });
  return profiles;
}

/** Whether the printer takes styled lines through its driver instead of bytes. */
export function drivesPrinter(config: Pick<PrinterConfig, "outputMode">): boolean {
  return wordOf(config.outputMode) === "gdi";
}

/** The name of an installed printer that the configuration addresses, empty for a printer in the network. */
export function installedPrinter(config: Pick<PrinterConfig, "printerName">): string {
  return typeof config.printerName === "string" ? config.printerName.trim() : "";
}

export function isNetworkAndroid(config: Pick<PrinterConfig, "connectionType">): boolean {
  return wordOf(config.connectionType) === "networkandroid";
}

export function isInstalledPrinter(config: Pick<PrinterConfig, "connectionType" | "printerName">): boolean {
  return wordOf(config.connectionType) === "usb" || installedPrinter(config) !== "";
}

/**
 * Only these may cut: some printers in the network open the cash drawer on a cut, so they get paper to tear off.
 */
export function mayCutPaper(config: PrinterConfig): boolean {
  return !drivesPrinter(config) && (isInstalledPrinter(config) || isNetworkAndroid(config));
}

type Paper = Pick<PrinterConfig, "paperWidth" | "paperColumns">;

export type PaperName = "80" | "80-42" | "58";

export const PAPERS: { value: PaperName; label: string; paper: Required<Paper> }[] = [
  { value: "80", label: "80 mm", paper: { paperWidth: 80, paperColumns: 48 } },
  { value: "80-42", label: "80 mm, 42 characters", paper: { paperWidth: 80, paperColumns: 42 } },
  { value: "58", label: "58 mm", paper: { paperWidth: 58, paperColumns: 32 } },
];

/** Those that a printer can have: a driver does not use the printer's own letters. */
export function papersFor(config: Pick<PrinterConfig, "outputMode">) {
  return PAPERS.filter(({ value }) => value !== "80-42" || !drivesPrinter(config));
}

export function paperNamed(value: string): Required<Paper> {
  return (PAPERS.find((one) => one.value === value) ?? PAPERS[0]!).paper;
}

/** Which of them a printer has. */
export function paperOf(config: Partial<PrinterConfig>) {
  const columns = paperChars(config);
  return PAPERS.find(({ paper }) => paper.paperColumns === columns)!;
}

/** Characters across the paper in the printer's normal type. */
export function paperChars({ paperWidth, paperColumns, outputMode = "raw" }: Partial<PrinterConfig>): number {
  if (isNarrow(paperWidth)) return 32;
  return paperColumns === 42 && !drivesPrinter({ outputMode }) ? 42 : 48;
}

export function isNarrow(paperWidth: unknown): boolean {
  return (readNumber(paperWidth) || 80) <= 60;
}
