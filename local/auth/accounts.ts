import { isRecord, textOf } from "../../src/base/text";
import type { Database, Fields } from "../database/types";
import { ACCOUNTS, hashSecret, isSameHash, LONGEST_SECRET, makeSalt } from "./secrets";

/** A sign-in. The restaurant that belongs to it is the document `restaurants/{uid}`. */
export interface Account {
  uid: string;
  email: string;
  /** What its tokens carry besides the account itself. */
  claims: Fields;
  /** The branches that a manager has chosen, by sign-in. */
  scopes: Fields;
  createdAt: number;
}

export interface NewAccount {
  uid: string;
  email: string;
  password: string;
  claims?: Fields;
}

export async function addAccount(database: Database, account: NewAccount): Promise<void> {
  const email = account.email.trim().toLowerCase();
  const salt = makeSalt();
  const passwordHash = await hashSecret(account.password, salt);
  await database.transaction((transaction) => {
    const [taken] = transaction.query({ collection: ACCOUNTS, where: [["email", "==", email]], limit: 1 });
    if (taken) throw new Error(`There is an account for ${email} already.`);
    transaction.set(`${ACCOUNTS}/${account.uid}`, {
      email,
      salt,
      passwordHash,
      claims: account.claims ?? {},
      createdAt: Date.now(),
    });
  });
}

export function findAccount(database: Database, uid: string): Account | undefined {
  const stored = database.get(`${ACCOUNTS}/${uid}`);
  return stored && toAccount(uid, stored.fields);
}

export function findAccountByEmail(database: Database, email: string): Account | undefined {
  const where = [["email", "==", email.trim().toLowerCase()]] as [string, "==", string][];
  const [stored] = database.query({ collection: ACCOUNTS, where, limit: 1 });
  return stored && toAccount(stored.path.slice(ACCOUNTS.length + 1), stored.fields);
}

export async function isPassword(database: Database, uid: string, password: string): Promise<boolean> {
  if (password.length > LONGEST_SECRET) return false;
  const { salt, passwordHash } = database.get(`${ACCOUNTS}/${uid}`)?.fields ?? {};
  return isSameHash(await hashSecret(password, textOf(salt)), textOf(passwordHash));
}

/**
 * The branches that a sign-in may use now, the main one first. A manager's are those of the restaurant chosen
 * for this sign-in, so that two devices can work in two of his restaurants.
 */
export function branchesOf(database: Database, { uid, scopes }: Account, session: string): string[] {
  const record = database.get(`restaurants/${uid}`)?.fields;
  if (!record) return [];
  return record.accountType === "manager" ? branchCodes(scopes[session]) : recordBranches(record);
}

/** The branches of a restaurant record or of a manager's entry for one. */
export function recordBranches(record: Fields): string[] {
  return branchCodes([
    record.branchCode ?? null,
    ...(Array.isArray(record.branchCodes) ? record.branchCodes : []),
  ]);
}

function branchCodes(value: unknown): string[] {
  return Array.isArray(value) ? [...new Set(value.map(textOf).filter(Boolean))] : [];
}

function toAccount(uid: string, fields: Fields): Account {
  const { email, claims, scopes, createdAt } = fields;
  const record = (value: unknown) => (isRecord(value) ? (value as Fields) : {});
  return {
    uid,
    email: textOf(email),
    claims: record(claims),
    scopes: record(scopes),
    createdAt: Number(createdAt),
  };
}
