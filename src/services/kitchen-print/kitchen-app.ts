import type { PrintedOrder } from "../printing/rules/order";
import type { KitchenPrintV2Printer } from "./rules/printers";
import type { SecondTextOf } from "./rules/ticket";

/** What the app of a kitchen's screens may offer on its window. All of it is optional. */

interface KitchenPrintV2PrintSpec {
  printer: KitchenPrintV2Printer;
  reason: string;
  copies: number;
}

export interface FocusPrint {
  all: boolean;
  printerId?: string;
  reason: string;
}

declare global {
  interface Window {
    _refreshSharedPrinterSettingsFromCloudBeforeDirectPrint?: () => unknown;
    /** Marks a ticket that was printed before. */
    _stampKitchenReceiptCopyFlag?: (ticket: PrintedOrder) => void;
    /** The second-language text of an option that a station makes without the rest of its dish. */
    pickKitchenSecondLanguageText?: SecondTextOf;
    enqueueKitchenKv2PrintJobsBatch?: (
      order: PrintedOrder,
      specs: KitchenPrintV2PrintSpec[],
    ) => Promise<unknown>;
    enqueueKitchenKv2PrintJob?: (order: PrintedOrder, spec: KitchenPrintV2PrintSpec) => Promise<unknown>;
    _getLatestOrderById?: (id: string, order: PrintedOrder) => PrintedOrder | undefined;
    _printKitchenOrderUnified?: (
      order: PrintedOrder,
      options: FocusPrint & { fromFocusModal: true },
    ) => Promise<unknown>;
    _notifyKitchenPrintFailure?: (message: string) => void;
    getKitchenPrintRouteMode?: () => string;
    kitchT?: (key: string) => string | undefined;
    _playKitchenPrintTapSound?: () => void;
  }
}

/** The app's own functions; none where there is no window. */
export const kitchenApp = (): Partial<Window> => (typeof window === "object" ? window : {});
