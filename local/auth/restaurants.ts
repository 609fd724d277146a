import { randomText } from "../../src/base/ids";
import { textOf } from "../../src/base/text";
import { type Changes, type Database, SERVER_TIME, type Transaction } from "../database/types";
import { addAccount, everyBranch, findAccountByEmail, recordBranches } from "./accounts";

/** A restaurant, or a further branch of one. */
export interface NewPlace {
  name: string;
  /** Of its owner's account. */
  email: string;
}

/** With these the owner can begin; a boss may do everything, whatever stands here. */
const FIRST_ROLES: Record<string, Changes> = {
  boss: { name: "Boss", permissions: {} },
  cashier: {
    name: "Cashier",
    // who takes the orders hears first that a dish has run out
    permissions: {
      cashDrawer: true,
      pay: true,
      splitOrder: true,
      reprintReceipt: true,
      soldOut: true,
      stock: true,
    },
  },
};

/**
 * Opens a restaurant with one branch, which its owner sets up on the screens. Returns the password of its account,
 * or nothing when there is an account for this e-mail already: then all stays as it is.
 */
export async function openRestaurant(
  database: Database,
  { name, email }: NewPlace,
  password = makePassword(),
): Promise<string | undefined> {
  if (findAccountByEmail(database, email)) return undefined;
  const branchCode = codeFor(name, everyBranch(database));
  await database.transaction((transaction) => beginBranch(transaction, branchCode, name));
  const restaurant = { name, branchCode, branchCodes: [branchCode] };
  await addAccount(database, { uid: `owner_${randomText(12)}`, email, password, restaurant });
  return password;
}

/** Adds a branch to the restaurant of this account. Returns its code, or nothing when it is there already. */
export async function openBranch(database: Database, { name, email }: NewPlace): Promise<string | undefined> {
  const uid = findAccountByEmail(database, email)?.uid;
  const restaurant = uid && database.get(`restaurants/${uid}`)?.fields;
  const own = restaurant ? recordBranches(restaurant) : [];
  if (own.length === 0) throw new Error(`There is no restaurant of ${email} that could get a branch.`);
  // codes are cut, and know Latin letters only
  const isOfName = (code: string) => {
    const known = textOf(database.get(`branches/${code}`)?.fields.branchName);
    return known === "" ? code === codeFor(name) : known === name.trim();
  };
  if (own.some(isOfName)) return undefined;
  const branchCode = codeFor(name, everyBranch(database));
  await database.transaction((transaction) => {
    beginBranch(transaction, branchCode, name);
    transaction.merge(`restaurants/${uid}`, { branchCodes: [...own, branchCode] });
  });
  return branchCode;
}

function beginBranch(transaction: Transaction, branchCode: string, name: string): void {
  transaction.merge(`branches/${branchCode}`, { branchName: name.trim() });
  for (const [id, role] of Object.entries(FIRST_ROLES))
    transaction.set(`branches/${branchCode}/roles/${id}`, {
      ...role,
      createdAt: SERVER_TIME,
      updatedAt: SERVER_TIME,
    });
}

/** Somebody types it from one screen into another: without what looks alike, in three parts. */
function makePassword(): string {
  const clear = randomText(60).replace(/[01lo]/g, "");
  return [0, 4, 8].map((from) => clear.slice(from, from + 4)).join("-");
}

/** "Café on 5th" is CAFE_ON_5TH. */
function codeFor(name: string, taken: readonly string[] = []): string {
  const plain = name.normalize("NFKD").replace(/\p{M}/gu, "").toUpperCase();
  const code =
    plain
      .match(/[A-Z0-9]+/g)
      ?.join("_")
      .slice(0, 24) ?? "MAIN";
  const codes = [code, ...taken.map((_, index) => `${code}_${index + 2}`)];
  return codes.find((free) => !taken.includes(free))!;
}
