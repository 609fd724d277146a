import { DEVICE_SECRETS } from "../../../local/auth/secrets";
import type { Database, Fields, Transaction, Value } from "../../../local/database/types";
import {
  type PanelPrintV2Binding,
  sanitizeBindings,
} from "../../../src/services/kitchen-print/rules/bindings";
import { printersIn, withNews } from "../../../src/services/kitchen-print/rules/printers";
import { COLD } from "./menu";

/** The kitchen's printers and the counters that print, as somebody sets them up in Printer Setup and replaces them. */

const NETWORK = { connectionType: "network", port: 9100 } as const;
/** The main printer has every dish, the other one only what comes from the cold counter. */
const PRINTERS = [
  { id: "main", name: "Main", groupIds: [], ...NETWORK, ipAddress: "10.0.0.1" },
  { id: COLD, name: "Cold", groupIds: [COLD], ...NETWORK, ipAddress: "10.0.0.2" },
];
/** Which of them each prints. */
const COUNTERS = { "till 1": "main", "till 2": COLD };

export const secretOf = (device: string) => `secret of ${device}`;

export function writePrinters(transaction: Transaction, branch: string): Fields {
  for (const [device, id] of Object.entries(COUNTERS)) {
    writeCounter(transaction, branch, device);
    const ticked = PRINTERS.filter((printer) => printer.id === id);
    const bindings = ticked.map(({ ipAddress }) => ({ ...NETWORK, printerId: id, ipAddress }));
    transaction.set(bindingsOf(branch, device), { version: 1, bindings });
  }
  transaction.set(`branches/${branch}/devices/kitchen`, { type: "kitchen" });
  return { kitchenPrintV2Printers: PRINTERS };
}

function writeCounter(transaction: Transaction, branch: string, device: string): void {
  transaction.set(`${DEVICE_SECRETS}/${branch}:${device}`, { secret: secretOf(device) });
  transaction.set(`branches/${branch}/devices/${device}`, { name: device, type: "register" });
}

/**
 * The printer of the cold counter goes, and another one takes its dishes. Answers the address of the one that went, and how
 * the new one is ticked: until then no till prints it.
 */
export async function replacePrinter(database: Database, branch: string, now: number) {
  const settings = `branches/${branch}/settings/config`;
  const stored = printersIn(database.get(settings)?.fields) ?? [];
  const old = stored.find(({ isMain }) => !isMain)!;
  const fresh = { ...old, id: `${COLD}-${now}`, ipAddress: `10.0.1.${now % 1_000_000}` };
  const printers = withNews([...stored.filter((printer) => printer !== old), fresh], stored, now);
  await database.transaction((transaction) =>
    transaction.update(settings, { kitchenPrintV2Printers: printers as unknown as Value }),
  );
  const tick = (chosenAt: number) =>
    database.transaction((transaction) => {
      for (const { path, fields } of database.query({ collection: `branches/${branch}/devices` })) {
        const own = sanitizeBindings(database.get(`${path}/state/panelPrintV2`)?.fields).bindings;
        const renewed = own.map((binding): PanelPrintV2Binding => {
          const { id: printerId, ipAddress } = fresh;
          return binding.printerId === old.id ? { ...binding, printerId, ipAddress, chosenAt } : binding;
        });
        if (fields.type === "register" && own.length > 0)
          transaction.update(`${path}/state/panelPrintV2`, { bindings: renewed as unknown as Value });
      }
    });
  return { address: old.ipAddress, tick };
}

/** Nobody hears of the old one any more, and nobody has ticked anything for the new one. */
export async function replaceCounter(
  database: Database,
  branch: string,
  [old, fresh]: readonly [string, string],
): Promise<void> {
  await database.transaction((transaction) => {
    transaction.update(`branches/${branch}/devices/${old}`, { runtimeLastSeenAt: database.time() });
    writeCounter(transaction, branch, fresh);
  });
}

const bindingsOf = (branch: string, device: string) =>
  `branches/${branch}/devices/${device}/state/panelPrintV2`;
