/*
 * Makes up the demo branches' printers and the settings that point at them. A printer is found by
 * its exact name in RESTAURANT_PRINTERS, and connect copies its paper width and connection into a
 * profile. printerSettings does this for the receipt and ticket profiles. The kitchen's own list
 * and a device's bindings take the same connection through kitchenPrinter, so the three agree. Ids
 * are the names in lower case, so renaming a printer means changing the table and the lists of
 * names together.
 */
import { defaultAdvanceForExtraPrinter } from "../../src/services/kitchen-print/rules/printers";
import { counterPrinterId, routesTo } from "../../src/services/printing/rules/counter-printer";
import {
  builtInProfiles,
  completeConfig,
  type PrinterProfile,
} from "../../src/services/printing/rules/printer-config";
import type { Printer } from "../print-service/printers";

/** They stand on the print service's page only. No real printer can have such an address. */
export const RESTAURANT_PRINTERS: Printer[] = [
  { name: "Counter Receipt", paperWidth: 80 },
  { name: "Bar", paperWidth: 58 },
  { name: "Save as PDF", paperWidth: 80, makesFiles: true },
  { name: "XPS Document Writer", paperWidth: 80, makesFiles: true },
  { name: "Fax", paperWidth: 80, makesFiles: true },
  { name: "Kitchen", address: "192.0.2.50:9100", paperWidth: 80 },
  { name: "Fryer", address: "192.0.2.51:9100", paperWidth: 58 },
];

/** What stands at the top of its receipts. */
export interface PrintedRestaurant {
  name: string;
  address?: string;
  phone?: string;
}

/**
 * The branch's shared printer settings: receipts at the counter, tickets in the kitchen and at the fryer. A counter that
 * is named has a printer of its own, the one in the bar.
 */
export function printerSettings({ name, address = "", phone = "" }: PrintedRestaurant, barCounter = "") {
  // Spread over each built-in profile, so the kitchen's copy below and the stations made from it
  // carry them too.
  const texts = { restaurantName: name, restaurantAddress: address, restaurantPhone: phone };
  const builtIn = builtInProfiles().map((profile) => ({ ...profile, ...texts }));
  const kitchen = builtIn.find((profile) => profile.id === "kitchen");
  // These two, kv2_fryer and kv2_bar, do not go through connect: they get a paper width but no
  // printer from the table.
  const narrow = ["fryer", "bar"].map((id) => ({ ...completeConfig({ paperWidth: 58 }), id: `kv2_${id}` }));
  // Copies of the kitchen's profile under another id and name: "Fryer" becomes the id "fryer" with
  // the name "Fryer Ticket". The id has to match a key of printerOf and a profileId of the custom
  // routes.
  const stations = ["Fryer", "Bar"].map((name) => {
    return { ...completeConfig({ ...kitchen }), id: name.toLowerCase(), name: `${name} Ticket` };
  });
  // By profile id. For an id that is not here the lookup gives undefined, and connect then returns
  // the profile as it was.
  const printerOf: Record<string, string> = {
    customer: "Counter Receipt",
    panel: "Counter Receipt",
    kitchen: "Kitchen",
    fryer: "Fryer",
    bar: "Bar",
  };
  // Worked out even without a named counter, but then left out of the profiles and the overrides.
  const ofBar = connect({ ...completeConfig(texts), id: counterPrinterId(barCounter) }, "Bar");
  const routes = { panel: "panel", customer: "customer", drawer: "customer", kitchen: "kitchen" };
  return {
    psPrinterProfilesV1: [
      ...[...builtIn, ...stations].map((profile) => connect(profile, printerOf[profile.id])),
      ...narrow,
      ...(barCounter ? [ofBar] : []),
    ],
    psPrinterDeviceRouteOverridesV1: barCounter ? { [barCounter]: routesTo(ofBar.id) } : {},
    psPrinterRoutesV1: {
      ...routes,
      panelapk: "panelapk",
      kiosk1: "kiosk1",
      kiosk2: "kiosk2",
      kiosk3: "kiosk3",
    },
    psPrinterCustomRoutesV1: ["Fryer", "Bar"].map((name) => {
      return { id: name.toLowerCase(), name, profileId: name.toLowerCase(), languageMode: "both" };
    }),
    kitchenPrintV2Printers: [
      kitchenPrinter("Kitchen", true),
      kitchenPrinter("Fryer", false),
      kitchenPrinter("Bar", false),
    ],
  };
}

/**
 * Copies the profile rather than changing it. A printer without an address is reached over USB by
 * its name, one with an address over the network.
 */
function connect(profile: PrinterProfile, name: string | undefined): PrinterProfile {
  const printer = RESTAURANT_PRINTERS.find((candidate) => candidate.name === name);
  if (!printer) return profile;
  const { paperWidth, address } = printer;
  if (!address)
    return { ...profile, enabled: true, paperWidth, connectionType: "usb", printerName: printer.name };
  // The port comes out as text, so "9100" is turned into the number 9100 below. An address without
  // a colon would give NaN.
  const [ipAddress = "", port] = address.split(":");
  return { ...profile, enabled: true, paperWidth, connectionType: "network", ipAddress, port: Number(port) };
}

function kitchenPrinter(name: string, isMain: boolean) {
  const id = name.toLowerCase();
  // An otherwise blank profile is enough, as only the connection is taken from the result.
  const { connectionType, printerName, ipAddress, port } = connect({ ...completeConfig({}), id }, name);
  const groupIds = isMain ? ["__all__"] : [id];
  return {
    id,
    name,
    isMain,
    connectionType,
    printerName,
    ipAddress,
    port,
    copies: 1,
    languageMode: "both",
    groupIds,
    ...(!isMain && { advance: defaultAdvanceForExtraPrinter() }),
  };
}

/** The order in which the smaller restaurants' kitchens work. The demo restaurant's prints as it was ordered. */
export const KITCHEN_SORT = {
  kitchenOptionalSortConfig: {
    version: 2,
    groupOrder: ["DEFAULT", "A", "B", "C", "D"],
    groupLabels: { A: "Grill", B: "Cold", C: "Sauces" },
    byName: {
      "well done": { name: "Well done", group: "A", rank: 1 },
      "extra bacon": { name: "Extra bacon", group: "A", rank: 2 },
      lettuce: { name: "Lettuce", group: "B", rank: 1 },
      "house sauce": { name: "House sauce", group: "C", rank: 1 },
    },
    noneTextByGroup: { C: "No sauce" },
  },
  kitchenItemCategorySortConfig: {
    version: 1,
    order: ["Burgers", "Sides", "Drinks"].map((name) => ({ key: name.toLowerCase(), name })),
  },
};

/** The front counter prints every ticket of the kitchen, the other one what the bar makes. */
export const kitchenBindings = (device: string) => {
  const rows = ["Kitchen", "Fryer", "Bar"].map((name) => {
    // The false matters only for isMain, groupIds and advance, and none of them is taken here.
    const { id: printerId, connectionType, printerName, ipAddress, port } = kitchenPrinter(name, false);
    // Compares the plain device id, without the branch that deviceIdIn puts before it. "counter-1"
    // gets all three rows enabled, "counter-2" only the bar's.
    const enabled = device === "counter-1" || name === "Bar";
    return { printerId, enabled, connectionType, printerName, ipAddress, port, leftShiftChars: 0 };
  });
  return { version: 1, bindings: rows };
};
