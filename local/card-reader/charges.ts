import { createHash, randomBytes } from "node:crypto";
import type { Cents } from "../../src/base/money";
import { textOf } from "../../src/base/text";
import { MINUTE } from "../../src/base/time";
import type { ServiceFee } from "../../src/services/payments/rules/service-fees";
import { CARD_CHARGES, CARD_REQUESTS } from "../auth/secrets";
import type { Fields, Query, Reader, Transaction } from "../database/types";
import { readBranchSettings, type StoredOrder, toChanges } from "../functions/orders/store";

/** One charge as the card processor keeps it. */
export interface CardCharge {
  id: string;
  branch: string;
  deviceId: string;
  /** The order by any of its ids. */
  reference: string;
  /** The cloud books the charge on the order by itself once it knows this. */
  orderId: string;
  amountCents: Cents;
  tipCents: Cents;
  status: "requires_payment_method" | "succeeded";
  /** Why the last card was refused. */
  declined: string;
  /** The reader of its device waits for a card. */
  isAtReader: boolean;
  isBooked: boolean;
  at: number;
  /** Those of the branch when the guest was told what to pay. Missing in a charge of an older version. */
  serviceFees?: ServiceFee[];
}

type NewCharge = Pick<
  CardCharge,
  "branch" | "deviceId" | "reference" | "orderId" | "amountCents" | "isAtReader" | "at"
>;

export function addCharge(transaction: Transaction, given: NewCharge): CardCharge {
  const charge: CardCharge = {
    id: `pi_${randomBytes(12).toString("hex")}`,
    ...given,
    tipCents: 0,
    status: "requires_payment_method",
    declined: "",
    isBooked: false,
    serviceFees: readBranchSettings(transaction, given.branch).serviceFees,
  };
  transaction.set(pathOf(charge.id), toChanges(charge));
  return charge;
}

export function readCharge(reader: Reader, id: string): CardCharge | undefined {
  return id === "" || id.includes("/") ? undefined : chargeOf(reader.get(pathOf(id))?.fields);
}

/** Above what any till grants a guest. One that died with a card at its reader would close the order to all others. */
const READER_WAITS = 5 * MINUTE;

/** Whether a card can still pay it. */
export function waitsForCard(charge: CardCharge | undefined, now: number): charge is CardCharge {
  // the clock may have been set back since
  return charge?.isAtReader === true && Math.abs(now - charge.at) < READER_WAITS;
}

export function changeCharge(transaction: Transaction, id: string, change: Partial<CardCharge>): void {
  transaction.update(pathOf(id), toChanges(change));
}

/** Only what an index finds is read: in a year there are many thousands, and everybody waits for each look. */
function findCharges(reader: Reader, query: Omit<Query, "collection">): CardCharge[] {
  return reader.query({ collection: CARD_CHARGES, ...query }).map(({ fields }) => chargeOf(fields)!);
}

/** The newest first, of one device or of all. */
export function newestCharges(
  reader: Reader,
  { deviceId = "", limit }: { deviceId?: string; limit?: number } = {},
): CardCharge[] {
  const where: Query["where"] = deviceId === "" ? [] : [["deviceId", "==", deviceId]];
  return findCharges(reader, { where, orderBy: [["at", "desc"]], limit });
}

/** Also those that a till has not linked before it died: it had named the order when it asked for the card. */
export function chargesOfOrder(reader: Reader, branch: string, { id, order }: StoredOrder): CardCharge[] {
  const names = [id, textOf(order.clientOrderId)].filter((name) => name !== "");
  const named = names.flatMap((name) => findCharges(reader, { where: [["reference", "==", name]] }));
  const ofNoOrder = named.filter(({ orderId }) => orderId === "");
  return [...findCharges(reader, { where: [["orderId", "==", id]] }), ...ofNoOrder].filter(
    (charge) => charge.branch === branch,
  );
}

/** Every till sees by it for which unpaid orders the card processor is worth asking. */
export function markAsCardOrder(transaction: Transaction, { path }: StoredOrder): void {
  transaction.update(path, { paymentProvider: "stripe" });
}

/** What the readers of the branch were last asked to wait for. */
export function chargesAtReaders(reader: Reader, branch: string): CardCharge[] {
  return findCharges(reader, { where: [["isAtReader", "==", true]] }).filter(
    (charge) => charge.branch === branch,
  );
}

export function chargeAtReader(reader: Reader, branch: string, deviceId: string): CardCharge | undefined {
  return chargesAtReaders(reader, branch).find((charge) => charge.deviceId === deviceId);
}

/**
 * A reader shows one amount at a time: the next charge takes the place of what was there, which no card can pay then. With
 * `id` only that charge is taken from it.
 */
export function freeReader(
  transaction: Transaction,
  { branch, deviceId }: Pick<CardCharge, "branch" | "deviceId">,
  id = "",
): void {
  for (const charge of chargesAtReaders(transaction, branch)) {
    const isMeant = charge.deviceId === deviceId && (id === "" || charge.id === id);
    if (isMeant) changeCharge(transaction, charge.id, { isAtReader: false });
  }
}

/** Screens name each charge that they ask for, and a device's names are its own. */
export function requestOf(
  { branch, deviceId }: Pick<CardCharge, "branch" | "deviceId">,
  key: string,
): string {
  return createHash("sha256").update(`${branch}/${deviceId}/${key}`).digest("hex");
}

/** What a request was answered, so that the same one sent again gets the same: the charge, or the refusal. */
export function answerBefore(reader: Reader, request: string): Fields | undefined {
  return reader.get(`${CARD_REQUESTS}/${request}`)?.fields;
}

export function keepAnswer(transaction: Transaction, request: string, answer: Fields): void {
  transaction.set(`${CARD_REQUESTS}/${request}`, answer);
}

const pathOf = (id: string) => `${CARD_CHARGES}/${id}`;
const chargeOf = (fields: Fields | undefined) => fields as unknown as CardCharge | undefined;
