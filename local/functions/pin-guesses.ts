import { type Guesses, oneLessGuess, oneMoreGuess } from "../../src/services/permissions/rules/guesses";
import { addLogEntry } from "../access/security-log";
import type { Database } from "../database/types";
import type { FunctionContext } from "./types";

/**
 * By account and device: a guest who plays with the kiosk's PIN must not keep the counter from using its own, and another
 * sign-in brings no new guesses.
 */
interface Counted {
  guesses: Map<string, Guesses>;
  closed: Set<string>;
}

const ofClouds = new WeakMap<Database, Counted>();

/** Counts a PIN as a guess. Nothing when none is taken for now; otherwise what to call when the PIN was right. */
export async function countGuess(
  { caller, sender = "", database, now }: FunctionContext,
  branch: string,
): Promise<(() => void) | undefined> {
  if (!ofClouds.has(database)) ofClouds.set(database, { guesses: new Map(), closed: new Set() });
  const { guesses, closed } = ofClouds.get(database)!;
  const device = `${caller.uid} ${sender}`;
  const counted = oneMoreGuess(guesses.get(device), now());
  if (counted) {
    guesses.set(device, counted);
    closed.delete(device);
    return () => guesses.set(device, oneLessGuess(guesses.get(device) ?? counted));
  }
  if (!closed.has(device)) {
    closed.add(device);
    await database.transaction((transaction) =>
      addLogEntry(transaction, branch, {
        type: "pin_check",
        approved: false,
        action: "too_many_pins",
        requestedPermissionKey: "",
        reason: `Too many wrong PINs from ${sender || "one device"}: it has to wait a minute`,
        employeeId: "",
        employeeName: "",
      }),
    );
  }
  return undefined;
}
