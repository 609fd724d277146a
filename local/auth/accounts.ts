import { firstText, isRecord, textOf, wordOf } from "../../src/base/text";
import type { Database, Fields, Reader } from "../database/types";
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
  /** Another one with each password that took the place of one. Sign-ins that carry an earlier one, or none, have ended. */
  passwordMark: string | undefined;
}

export interface NewAccount {
  uid: string;
  email: string;
  password: string;
  claims?: Fields;
  /** `restaurants/{uid}`. An account without one belongs to no restaurant. */
  restaurant?: Fields;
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
    if (account.restaurant) transaction.set(`restaurants/${account.uid}`, account.restaurant);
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

export function everyAccount(database: Database): Account[] {
  return database
    .query({ collection: ACCOUNTS })
    .map(({ path, fields }) => toAccount(path.slice(ACCOUNTS.length + 1), fields));
}

export async function isPassword(database: Database, uid: string, password: string): Promise<boolean> {
  if (password.length > LONGEST_SECRET) return false;
  const { salt, passwordHash } = database.get(`${ACCOUNTS}/${uid}`)?.fields ?? {};
  return isSameHash(await hashSecret(password, textOf(salt)), textOf(passwordHash));
}

/** Gives all accounts one password. Who signed in with another one has to do it again. */
export async function replacePasswords(database: Database, password: string): Promise<void> {
  for (const { uid } of everyAccount(database)) {
    if (await isPassword(database, uid, password)) continue;
    const salt = makeSalt();
    const passwordHash = await hashSecret(password, salt);
    await database.transaction((transaction) =>
      transaction.merge(`${ACCOUNTS}/${uid}`, { salt, passwordHash, passwordMark: salt.slice(0, 8) }),
    );
  }
}

/**
 * The branches that a sign-in may use now, the main one first. A manager's are those of the restaurant chosen
 * for this sign-in, so that two devices can work in two of his restaurants.
 */
export function branchesOf(database: Database, { uid, scopes }: Account, session: string): string[] {
  const record = database.get(`restaurants/${uid}`)?.fields;
  if (!record) return [];
  if (record.accountType !== "manager") return recordBranches(record);
  const listed = managedBranches(record);
  // he may have been taken off a restaurant since he chose it
  return branchCodes(scopes[session]).filter((branch) => listed.includes(branch));
}

/** Those of all restaurants. */
export function everyBranch(database: Database): string[] {
  const records = database.query({ collection: "restaurants" }).map(({ fields }) => fields);
  return [...new Set(records.flatMap((record) => [...recordBranches(record), ...managedBranches(record)]))];
}

/** As people know the branch: by its restaurant, and by its own name where that says more. Else guests order at one and go to another. */
export function restaurantNameOf(reader: Reader, branch: string): string {
  const records = reader.query({ collection: "restaurants" }).map(({ fields }) => fields);
  const restaurants = [...records, ...records.flatMap(managedRestaurants)];
  const name = textOf(restaurants.find((record) => recordBranches(record).includes(branch))?.name);
  const own = textOf(reader.get(`branches/${branch}`)?.fields.branchName);
  if (own === "") return name;
  return wordOf(own).includes(wordOf(name)) ? own : `${name}, ${own}`;
}

const managedBranches = (record: Fields) => managedRestaurants(record).flatMap(recordBranches);

function managedRestaurants({ managerRestaurants }: Fields): Fields[] {
  return Array.isArray(managerRestaurants) ? (managerRestaurants.filter(isRecord) as Fields[]) : [];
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
  const { email, claims, scopes, createdAt, passwordMark, passwordSince } = fields;
  const record = (value: unknown) => (isRecord(value) ? (value as Fields) : {});
  return {
    uid,
    email: textOf(email),
    claims: record(claims),
    scopes: record(scopes),
    createdAt: Number(createdAt),
    // older versions noted the time
    passwordMark: firstText(passwordMark, passwordSince) || undefined,
  };
}
