import { HOUR } from "../../src/base/time";
import {
  type Guesses,
  ONLY_KNOWN_DEVICES,
  oneLessGuess,
  oneMoreGuess,
  TOO_MANY_GUESSES,
} from "../../src/services/permissions/rules/guesses";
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
  /** Where a PIN was right since the cloud's start. */
  known: Set<string>;
  /** By account. */
  hours: Map<string, Hour>;
}

/** The wrong PINs of a restaurant within an hour, by device: one person can have many addresses, and try a few from each. */
interface Hour {
  since: number;
  wrong: Map<string, number>;
  isLogged: boolean;
}

const MOST_OF_RESTAURANT = 50;
/** A single till, at which somebody has forgotten his PIN, closes nothing for the others. */
const MOST_OF_DEVICE = 10;

const ofClouds = new WeakMap<Database, Counted>();

/** Counts a PIN as a guess. Answers why none is taken for now, or else what to call when the PIN was right. */
export async function countGuess(
  { caller, sender = "", database, now }: FunctionContext,
  branch: string,
): Promise<string | (() => void)> {
  if (!ofClouds.has(database)) {
    ofClouds.set(database, { guesses: new Map(), closed: new Set(), known: new Set(), hours: new Map() });
  }
  const { guesses, closed, known, hours } = ofClouds.get(database)!;
  const device = `${caller.uid} ${sender}`;
  const hour = hourAt(now(), hours.get(caller.uid));
  hours.set(caller.uid, hour);
  if (wrongIn(hour) >= MOST_OF_RESTAURANT) {
    if (!hour.isLogged) {
      hour.isLogged = true;
      const reason = `${MOST_OF_RESTAURANT} wrong PINs within an hour: for an hour only devices go on where one was right before`;
      await log(database, branch, reason);
    }
    if (!known.has(device)) return ONLY_KNOWN_DEVICES;
  }
  const counted = oneMoreGuess(guesses.get(device), now());
  if (!counted) {
    if (!closed.has(device)) {
      closed.add(device);
      await log(
        database,
        branch,
        `Too many wrong PINs from ${sender || "one device"}: it has to wait a minute`,
      );
    }
    return TOO_MANY_GUESSES;
  }
  guesses.set(device, counted);
  closed.delete(device);
  const before = wrongIn(hour);
  hour.wrong.set(device, (hour.wrong.get(device) ?? 0) + 1);
  // it stays closed for an hour from now on
  if (before < MOST_OF_RESTAURANT && wrongIn(hour) >= MOST_OF_RESTAURANT) hour.since = now();
  return () => {
    guesses.set(device, oneLessGuess(guesses.get(device) ?? counted));
    hour.wrong.set(device, hour.wrong.get(device)! - 1);
    known.add(device);
  };
}

function hourAt(now: number, hour: Hour | undefined): Hour {
  // a clock that was set back must not keep it closed until it has caught up
  const isOn = hour !== undefined && now >= hour.since && now - hour.since < HOUR;
  return isOn ? hour : { since: now, wrong: new Map(), isLogged: false };
}

function wrongIn({ wrong }: Hour): number {
  return [...wrong.values()].reduce((sum, count) => sum + Math.min(count, MOST_OF_DEVICE), 0);
}

function log(database: Database, branch: string, reason: string): Promise<void> {
  return database.transaction((transaction) =>
    addLogEntry(transaction, branch, {
      type: "pin_check",
      approved: false,
      action: "too_many_pins",
      requestedPermissionKey: "",
      reason,
      employeeId: "",
      employeeName: "",
    }),
  );
}
