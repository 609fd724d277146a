/*
 * Puts two objects on the browser window, through which the kitchen's printers and this device's
 * own bindings can be read, changed and printed with. Their entries pass calls on to the modules
 * beside this one, with small adapters where a caller uses another shape. The one piece of state
 * kept here is the function that ends the following of the device's bindings. Nothing reaches the
 * window until `installKitchenPrint` runs.
 */
import { getStoredDeviceId } from "../devices/binding";
import { getRestaurantContext } from "../identity/context";
import { LANGUAGE_MODES } from "../printing/rules/language";
import {
  findOwnBindings,
  followOwnBindings,
  loadBindings,
  printCloudJob,
  STATE_DOC_ID,
  saveBindings,
  takeOwnBindings,
} from "./bindings";
import { injectFocusPrintBar } from "./focus-bar";
import {
  copyCatalogItemToGroup,
  discoverMenuItemsForGroup,
  getDiscoveredGroups,
  refreshExtraPrintCatalog,
  removeCatalogItemFromGroup,
} from "./groups";
import {
  enqueuePrintOrder,
  getPrintersForOrder,
  printOrder,
  printOrderFromCloudJob,
  printTestTicket,
  printToPrinter,
} from "./print";
import {
  followKitchenPrinters,
  getKitchenPrinters,
  isUiEnabled,
  saveKitchenPrinters,
  setUiEnabled,
  takeKitchenPrinters,
} from "./printers";
import {
  kv2PrinterIdFromJob,
  mayPrintJob,
  mergePrinter,
  NO_BINDINGS,
  printerOnDevice,
  sanitizeBinding,
  sanitizeBindings,
} from "./rules/bindings";
import { isKv2CloudPrintJob, type PrintJob } from "./rules/job";
import * as rules from "./rules/printers";

/**
 * A deep copy, so that a caller who changes the answer does not change the printers that the rest
 * of the app works with.
 */
const configOf = (printers: readonly rules.KitchenPrintV2Printer[]) =>
  structuredClone({ version: 1, groups: [], printers: [...printers] });

/** The kitchen's printers by the names that its app and technicians use. Screens import instead. */
const kitchenPrintV2 = {
  GROUP_ALL_ID: rules.GROUP_ALL_ID,
  NO_EXTRA_GROUP_ID: rules.NO_EXTRA_GROUP_ID,
  CONNECTION_TYPES: rules.CONNECTION_TYPES,
  OUTPUT_MODES: rules.OUTPUT_MODES,
  // " GDI " gives "gdi"; whatever else comes, null included, gives "raw".
  normalizeOutputMode: (raw: unknown) => (String(raw).trim().toLowerCase() === "gdi" ? "gdi" : "raw"),
  outputModeForConnection: rules.outputModeForConnection,
  // Goes by the connection alone: an output mode passed along with it has no effect.
  resolveOutputMode: ({ connectionType }: { connectionType?: unknown }) =>
    rules.outputModeForConnection(connectionType),
  connectionSupportsGdi: (connection: unknown) => rules.outputModeForConnection(connection) === "gdi",
  LANGUAGE_MODES,
  FONT_FAMILIES: rules.FONT_FAMILIES,
  DEFAULT_FONT_FAMILY: rules.DEFAULT_FONT_FAMILY,
  DEFAULT_FONT_PT: rules.DEFAULT_FONT_PT,
  DEFAULT_ADVANCE: rules.DEFAULT_ADVANCE,
  sanitizeLeftShiftChars: rules.sanitizeLeftShiftChars,
  sanitizeAdvance: rules.sanitizeAdvance,
  defaultAdvanceForExtraPrinter: rules.defaultAdvanceForExtraPrinter,
  normalizeFontFamily: rules.normalizeFontFamily,
  normalizeGroupId: rules.normalizeGroupId,
  getConfig: () => configOf(getKitchenPrinters()),
  /** Sets the printers on this screen alone, until the branch's settings bring others. */
  setConfigLocal(next: { printers?: unknown }) {
    // Wrapped in the key under which `applyFromCloud` takes printers too. The answer is then read
    // back, so it shows what was taken over and not what was passed.
    takeKitchenPrinters({ kitchenPrintV2Printers: next.printers });
    return configOf(getKitchenPrinters());
  },
  saveConfigToCloud: async ({ printers = [] }: { printers?: object[] }) =>
    configOf(await saveKitchenPrinters(printers)),
  applyFromCloud: takeKitchenPrinters,
  startCloudListener: () => followKitchenPrinters(getRestaurantContext().branch),
  isUiEnabled,
  // One printer is enough, whatever `isUiEnabled` answers.
  isPrintRoutingActive: () => getKitchenPrinters().length > 0,
  setUiEnabled,
  /** Each print makes its own profile: there is nothing to bring up to date. */
  syncPrinterProfiles: () => undefined,
  refreshExtraPrintCatalog,
  getDiscoveredGroups,
  discoverMenuItemsForGroup,
  copyCatalogItemToGroup,
  removeCatalogItemFromGroup,
  getPrintersForOrder,
  printOrder,
  enqueuePrintOrder,
  printOrderFromCloudJob,
  isKv2CloudPrintJob,
  profileIdForPrinter: rules.profileIdForPrinter,
  printTestTicket,
  printToPrinter,
  injectFocusPrintBar,
  wireCardPrintButtons: () => undefined,
};

/**
 * Stands in with `NO_BINDINGS` while none are found, so that the methods below can read `bindings`
 * without a check.
 */
const own = () => findOwnBindings() ?? NO_BINDINGS;

/**
 * Does nothing at first, so that a stop or a first start needs no check for an earlier listener.
 */
let stopListening = () => {};

/** Reads the printers of this device anew and follows them, beside what the print jobs follow all the time. */
function startListener(): void {
  // Must come first: the next line overwrites the function, and the earlier listener could then no
  // longer be ended. After `stopListener` this calls the same function a second time, which it has
  // to bear.
  stopListening();
  stopListening = followOwnBindings();
}

const panelPrintV2Device = {
  STATE_DOC_ID,
  normalizeConnection: rules.normalizeConnection,
  outputModeForConnection: rules.outputModeForConnection,
  isNetworkConnection: (connection: unknown) => rules.normalizeConnection(connection) !== "usb",
  sanitizeBinding,
  sanitizeConfig: sanitizeBindings,
  mergePrinter,
  getConfig: own,
  setConfigLocal: (config: unknown) => takeOwnBindings(sanitizeBindings(config)),
  // Trims the id that is asked for, not the stored ones.
  getBindingForPrinter: (printerId: string) =>
    own().bindings.find((binding) => binding.printerId === printerId.trim()),
  getMergedPrinter: (printerId: string) => printerOnDevice(getKitchenPrinters(), own(), printerId),
  canDevicePrintJob: (job: Partial<PrintJob>) => mayPrintJob(own(), job),
  printCloudJob,
  loadFromCloud: (deviceId = getStoredDeviceId()) => loadBindings(deviceId),
  // Without a `config` it saves the bindings that the device has at the moment of the call.
  saveToCloud: (deviceId = "", config: object = own()) => saveBindings(deviceId, config),
  startListener,
  // Looks the variable up at each call. Passing `stopListening` itself would hold on to the empty
  // function from above.
  stopListener: () => stopListening(),
  startForCurrentDevice: startListener,
  kv2PrinterIdFromJob,
};

declare global {
  interface Window {
    /**
     * Optional, since neither property exists before the install.
     */
    KitchenPrintV2?: typeof kitchenPrintV2;
    PanelPrintV2Device?: typeof panelPrintV2Device;
  }
}

export function installKitchenPrint(): void {
  window.KitchenPrintV2 = kitchenPrintV2;
  window.PanelPrintV2Device = panelPrintV2Device;
}
