import { randomBytes, scrypt, timingSafeEqual } from "node:crypto";

/**
 * Passwords and PINs are kept as salted scrypt hashes only. These top-level collections hold them and all else
 * that no screen may read; the access rules name none of them.
 */
export const ACCOUNTS = "accounts";
export const PINS = "pins";
export const DEVICE_SECRETS = "deviceSecrets";
/** Of the card reader's stand-in: what was charged, and which request asked for it. */
export const CARD_CHARGES = "cardCharges";
export const CARD_REQUESTS = "cardRequests";
export const KEYS = "keys";
/** Of the delivery platforms' stand-in: stores with their menus, and the accounts that a branch has linked. */
export const PLATFORM_STORES = "platformStores";
export const ORDER_OUT_ACCOUNTS = "orderOutAccounts";
/** Of online ordering: which link opens a view, and which host leads to one. */
export const ORDER_LINKS = "orderLinks";
export const ORDER_HOSTS = "orderHosts";
/** By session. Its tokens count no more, wherever a copy of them is. */
export const ENDED_SESSIONS = "endedSessions";

/** Nobody types more than that, and a text of many thousand accents takes seconds to prepare for its hash. */
export const LONGEST_SECRET = 200;

export function makeSalt(): string {
  return randomBytes(16).toString("base64url");
}

export function hashSecret(secret: string, salt: string): Promise<string> {
  return new Promise((resolve, reject) => {
    scrypt(secret.normalize("NFKC"), salt, 32, (error, hash) => {
      if (error) reject(error);
      else resolve(hash.toString("base64url"));
    });
  });
}

export function isSameHash(one: string, other: string): boolean {
  const [a, b] = [Buffer.from(one), Buffer.from(other)];
  return a.length === b.length && timingSafeEqual(a, b);
}
