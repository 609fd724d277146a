import { readNumber } from "../../../base/money";
import { remove, writeText } from "../../../base/store";
import { wordOf } from "../../../base/text";
import { MINUTE, SECOND } from "../../../base/time";
import { getStoredDeviceId } from "../../../services/devices/binding";
import { findRestaurantContext } from "../../../services/identity/context";
import { startSettings, startSwitches } from "../../../services/platform/start-settings";

/**
 * Whether the board listens to the ledger. It does, unless a technician has said otherwise for a branch or a device: in
 * the page's address, or on the device. Asked anew each time.
 */

/** A page in somebody's own browser is no device of the restaurant, and still tells its changes from others'. */
export const NO_DEVICE = "zuriz-ivere-v2";

const MODES = ["off", "shadow", "canary", "all"] as const;
type EventStoreReadMode = (typeof MODES)[number];

const MODE = "eventStoreReadMode";
const KILLED = "eventStoreReadKillBranches";
const BRANCHES = "eventStoreCanaryBranches";
const DEVICES = "eventStoreCanaryDevices";

export function getEventStoreReadMode(): EventStoreReadMode {
  const asked = startSettings(MODE).map(wordOf);
  return (
    MODES.find((mode) => mode === asked.find((word) => MODES.some((known) => known === word))) ?? "canary"
  );
}

/** Names in small letters. The address replaces what the device says. */
const listOf = (name: string) =>
  startSettings(name)
    .map(parseList)
    .find((list) => list.length > 0) ?? [];

function parseList(text: string): string[] {
  return text
    .split(/[,;\r\n]+/)
    .map(wordOf)
    .filter((entry) => entry !== "");
}

const currentBranch = () => wordOf(findRestaurantContext()?.branch);

export const getEventStoreReadKillBranches = () => listOf(KILLED);

export function isEventStoreReadKilledForBranch(): boolean {
  return listOf(KILLED).includes(currentBranch());
}

/** An empty list holds for everybody. */
export function isEventStoreCanaryMatch(): boolean {
  const [devices, branches] = [listOf(DEVICES), listOf(BRANCHES)];
  const device = wordOf(getStoredDeviceId() || NO_DEVICE);
  return (
    (devices.length === 0 || devices.includes(device)) &&
    (branches.length === 0 || branches.includes(currentBranch()))
  );
}

export function shouldUseEventStoreRows(): boolean {
  const mode = getEventStoreReadMode();
  if (isEventStoreReadKilledForBranch()) return false;
  return mode === "all" || (mode === "canary" && isEventStoreCanaryMatch());
}

/** Whether each summary of the ledger compares it with the board. */
export const shouldEmitEventStoreParity = () => isOn("eventStoreParity") ?? false;
/** Names a hundred orders that disagree, not twenty. */
export const shouldEmitEventStoreParityVerbose = () => isOn("eventStoreParityVerbose") ?? false;
/** Leaves out orders without any card payment; nothing when nobody has said so. */
export const eventStoreParityCardWebhookOnlyEnabled = () => isOn("eventStoreParityCardOnly");

const isOn = (name: string) => startSwitches(name).find((wish) => wish !== undefined);

export function getEventStoreHealthIntervalMs(): number {
  const times = startSettings("eventStoreHealthMs").map((text) => readNumber(text) ?? 0);
  return Math.round(times.find((time) => time >= 30 * SECOND) ?? 2 * MINUTE);
}

export const isBranchAllowed = () => parseList(startSettings(BRANCHES)[1]).includes(currentBranch());

/** For the branch, on this device. Says whether the device could store it. */
export function chooseOrderSource(source: "NEW" | "OLD"): boolean {
  const branch = currentBranch();
  const change = (name: string, isIn: boolean) => {
    const branches = new Set(parseList(startSettings(name)[1]));
    if (isIn) branches.add(branch);
    else branches.delete(branch);
    if (branches.size > 0) return writeText(`ps:v2:${name}`, [...branches].join(",")) === "stored";
    remove(`ps:v2:${name}`);
    return true;
  };
  if (source === "OLD") return change(KILLED, true);
  return writeText(`ps:v2:${MODE}`, "canary") === "stored" && change(BRANCHES, true) && change(KILLED, false);
}
