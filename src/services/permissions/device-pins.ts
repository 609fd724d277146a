import { randomText } from "../../base/ids";
import {
  type Decode,
  keysWith,
  onStoreChange,
  readJson,
  readText,
  remove,
  updateJson,
  writeJson,
} from "../../base/store";
import { asRecord, isRecord, recordOf, textOf } from "../../base/text";
import { HOUR, readTime } from "../../base/time";
import { DEVICE_ID, getStoredDeviceId, isDeviceOf } from "../devices/binding";
import { findRestaurantContext, getAllowedBranches } from "../identity/context";
import { type Guesses, oneLessGuess, oneMoreGuess } from "./rules/guesses";
import { DEPLOYMENT_ID, isBindable, normalisePin } from "./rules/pin";
import type { PermissionKey } from "./rules/rights";
import type { Employee } from "./session";

/**
 * What the device knows of PINs, so that its actions open without the cloud: an employee's PIN for good (the binding) with
 * the rights that the cloud has confirmed for it, and for each right the PIN that passed last, for some hours.
 * Only salted hashes are kept. All of it goes with the sign-out.
 */

/** Whose PIN it is, and by what the cloud tells whether it still is. */
export interface KnownPin {
  employee: Employee;
  /** Empty when the cloud gave none. */
  pinMark: string;
  pinSetAt?: number | undefined;
}

interface KeptPin extends KnownPin {
  pinSalt: string;
  pinHash: string;
}

interface DevicePinBinding extends KeptPin {
  verifiedKeys: string[];
}

interface PinGrant extends KeptPin {
  expiresAt: number;
}

type PinGrants = Record<string, PinGrant>;

const PINS = "ps:v2:localPin";
const GUESSES = `${PINS}:guesses`;
const PIN_GRANT_TTL_MS = 6 * HOUR;

/** Browsers hash only on pages that came over https or from the machine itself. */
export const canKeepPins = typeof crypto.subtle === "object";

/**
 * Says whether the device takes a PIN now: after ten wrong ones it takes none for a minute, as the cloud does. It is
 * stored, so that a new start of the screen does not begin at zero.
 */
export async function countGuess(): Promise<boolean> {
  let isTaken = false;
  await updateJson(GUESSES, readGuesses, (guesses) => {
    const counted = oneMoreGuess(guesses, Date.now());
    isTaken = counted !== undefined;
    return counted ?? guesses;
  });
  return isTaken;
}

/** The PIN was somebody's, so it was no guess. */
export async function takeGuessBack(): Promise<void> {
  await updateJson(GUESSES, readGuesses, (guesses) => guesses && oneLessGuess(guesses));
}

/** Whose PIN it is, when the device itself knows that it opens this right. */
export async function findOnDevice(entry: string, key: PermissionKey): Promise<KnownPin | undefined> {
  const { bindingKey, grantsKey } = storeKeys();
  const grant = readJson(grantsKey, readGrants)?.[key];
  const binding = readJson(bindingKey, readBinding);
  if (grant && Date.now() <= grant.expiresAt && (await isSamePin(entry, grant))) return grant;
  if (binding?.verifiedKeys.includes(key) && (await isSamePin(entry, binding))) return binding;
  return undefined;
}

export function isDeviceBound(): boolean {
  return readJson(storeKeys().bindingKey, readBinding) !== undefined;
}

/** Remembers a PIN that the cloud has accepted for this right. */
export async function keepOnDevice(entry: string, key: PermissionKey, known: KnownPin): Promise<void> {
  if (!canKeepPins) return;
  const { bindingKey, grantsKey } = storeKeys();
  const bound = readJson(bindingKey, readBinding);
  const isBoundPin = bound !== undefined && (await isSamePin(entry, bound));
  const [forGrant, forBinding] = await Promise.all([hashAnew(entry), hashAnew(entry)]);
  const expiresAt = Date.now() + PIN_GRANT_TTL_MS;
  const isForGood = isBindable(entry) && known.employee.id !== DEPLOYMENT_ID;
  // first: a device that gets its id in between would take it for one that it has lost
  await updateJson(bindingKey, readBinding, (binding) => {
    if (!binding) return isForGood ? { ...forBinding, ...known, verifiedKeys: [key] } : undefined;
    if (!isBoundPin || binding.verifiedKeys.includes(key)) return binding;
    return { ...binding, verifiedKeys: [...binding.verifiedKeys, key] };
  });
  await updateJson(grantsKey, readGrants, (grants) => ({
    ...grants,
    [key]: { ...forGrant, ...known, expiresAt },
  }));
}

/** Of employees, for whom the cloud has a record. */
export function listKeptPins(): KnownPin[] {
  const { bindingKey, grantsKey } = storeKeys();
  const binding = readJson(bindingKey, readBinding);
  const kept: KnownPin[] = [
    ...(binding ? [binding] : []),
    ...Object.values(readJson(grantsKey, readGrants) ?? {}),
  ];
  return kept.filter(({ employee }) => employee.id !== "" && employee.id !== DEPLOYMENT_ID);
}

/** The cloud no longer accepts it, so it has to be asked about the next one. Without a mark that holds for each of theirs. */
export async function forgetPin(employeeId: string, pinMark?: string): Promise<void> {
  const { bindingKey, grantsKey } = storeKeys();
  const isIt = (kept: KeptPin) =>
    kept.employee.id === employeeId && (pinMark === undefined || kept.pinMark === pinMark);
  await updateJson(bindingKey, readBinding, (binding) => (binding && !isIt(binding) ? binding : undefined));
  await updateJson(grantsKey, readGrants, (grants = {}) =>
    Object.fromEntries(Object.entries(grants).filter(([, grant]) => !isIt(grant))),
  );
}

/** Part of the sign-out. */
export function forgetDevicePins(): void {
  for (const key of keysWith(PINS)) remove(key);
}

/** Each account, branch and device has its own. */
function storeKeys(): { bindingKey: string; grantsKey: string } {
  const { uid, branch } = findRestaurantContext() ?? { uid: "unknown_uid", branch: "unknown_branch" };
  // a register takes PINs before it is a device, also where it still has the id that it had for another restaurant
  const deviceId = isDeviceOf(getAllowedBranches()) ? getStoredDeviceId() : "";
  if (deviceId !== "") takeOver(deviceId);
  const bindingKey = `${PINS}:v1:${uid}:${branch}${deviceId === "" ? NO_DEVICE : `:${deviceId}`}`;
  return { bindingKey, grantsKey: bindingKey + GRANTS };
}

const NO_DEVICE = ":unknown_device";
const GRANTS = ":permCache";

/** What was kept before the device had an id, or while it got one, is its own. */
function takeOver(deviceId: string): void {
  for (const key of keysWith(PINS).filter((name) => name.includes(NO_DEVICE))) {
    const own = key.replace(NO_DEVICE, `:${deviceId}`);
    const [early, known] = [key, own].map((name) => readJson(name, asRecord));
    remove(key);
    if (key.endsWith(GRANTS)) writeJson(own, { ...known, ...early });
    // a device that has grants and no binding has lost that: its PIN counts no more. The early grants come after this
    else if (!known && readText(own + GRANTS) === undefined) writeJson(own, early);
  }
}

// at once: the next device that somebody chooses here must not find it
onStoreChange(DEVICE_ID, storeKeys);

/** Records of other versions of the system may lack a field. */
function readKept(value: unknown): KeptPin | undefined {
  const { pinSalt, pinHash, pinMark, pinSetAt, employee } = recordOf(value);
  if (textOf(pinSalt) === "" || textOf(pinHash) === "") return undefined;
  const { id, name, roleId } = recordOf(employee);
  return {
    pinSalt: textOf(pinSalt),
    pinHash: textOf(pinHash),
    pinMark: textOf(pinMark),
    pinSetAt: readTime(pinSetAt),
    employee: { id: textOf(id), name: textOf(name), roleId: textOf(roleId) },
  };
}

const readBinding: Decode<DevicePinBinding> = (value) => {
  const kept = readKept(value);
  const { verifiedKeys } = recordOf(value);
  // older versions kept the deployment's PIN for good, too
  if (!kept || kept.employee.id === DEPLOYMENT_ID) return undefined;
  return { ...kept, verifiedKeys: Array.isArray(verifiedKeys) ? verifiedKeys.map(textOf) : [] };
};

const readGrants: Decode<PinGrants> = (value) =>
  Object.fromEntries(
    Object.entries(recordOf(value)).flatMap(([key, grant]) => {
      const kept = readKept(grant);
      const { expiresAt } = recordOf(grant);
      return kept ? [[key, { ...kept, expiresAt: typeof expiresAt === "number" ? expiresAt : 0 }]] : [];
    }),
  );

const readGuesses: Decode<Guesses> = (value) =>
  isRecord(value) && Number.isFinite(value.count) && Number.isFinite(value.since)
    ? (value as unknown as Guesses)
    : undefined;

async function isSamePin(entry: string, { pinSalt, pinHash }: KeptPin): Promise<boolean> {
  return canKeepPins && (await hash(entry, pinSalt)) === pinHash;
}

async function hashAnew(entry: string): Promise<Pick<KeptPin, "pinSalt" | "pinHash">> {
  const pinSalt = randomText(16);
  return { pinSalt, pinHash: await hash(entry, pinSalt) };
}

/** Slow on purpose, as far as somebody at the drawer does not notice. */
async function hash(entry: string, salt: string): Promise<string> {
  const [pin, saltBytes] = [normalisePin(entry), salt].map((text) => new TextEncoder().encode(text));
  const key = await crypto.subtle.importKey("raw", pin!, "PBKDF2", false, ["deriveBits"]);
  const how = { name: "PBKDF2", hash: "SHA-256", salt: saltBytes!, iterations: 100_000 };
  const bytes = new Uint8Array(await crypto.subtle.deriveBits(how, key, 256));
  return btoa(String.fromCharCode(...bytes));
}
