/*
 * Answers the HTTP calls with which a till makes card charges, sends them to a reader, asks for
 * their state, links them to orders and cancels them. The service takes the function's name from
 * the path, checks the device's secret, and only then runs the matching entry of ENDPOINTS.
 * Charges live in the database, so a till's requests and the approve and decline functions meet
 * only there, each reading the charge again inside its transaction. Refusals are thrown as errors
 * and become JSON answers in one place.
 */
import { recordOf, textOf } from "../../src/base/text";
import { dueOf } from "../../src/services/payments/rules/due";
import { isSameHash } from "../auth/secrets";
import type { Fields, Transaction } from "../database/types";
import { deviceSecretOf } from "../functions/devices";
import { findOrder, readBranchSettings, type StoredOrder } from "../functions/orders/store";
import { type FunctionContext, Refusal } from "../functions/types";
import { type Call, LONGEST_OF_STRANGERS, readJson, type Service, sendJson } from "../http";
import { bookCharge } from "./book";
import {
  addCharge,
  answerBefore,
  type CardCharge,
  changeCharge,
  chargeAtReader,
  chargesAtReaders,
  freeReader,
  keepAnswer,
  markAsCardOrder,
  readCharge,
  requestOf,
  waitsForCard,
} from "./charges";

/** Where screens reach the card functions, with the function's name in lower case in place of "{function}". */
export const CARD_FUNCTIONS = "/cards/{function}";

/**
 * The prefix is optional and dropped, so /cards/cardpointcreatepi and /cards/createpi both lead to
 * createpi. The match is case-sensitive, and the keys of ENDPOINTS are in lower case to fit.
 */
const PATH = /^\/cards\/(?:cardpoint)?(\w+)$/;
const MIN_CARD_CENTS = 50;

type Cloud = Omit<FunctionContext, "caller">;

interface Device {
  branch: string;
  deviceId: string;
}

/**
 * What it returns is spread into the answer beside ok, so its field names are what the screen
 * sees.
 */
type Endpoint = (sent: Fields, device: Device, cloud: Cloud) => Promise<Fields> | Fields;

/** Answered with its code, which screens tell apart. */
class Refused extends Error {
  constructor(
    readonly code: string,
    readonly details: Fields = {},
    readonly http = 409,
  ) {
    super(code);
  }
}

const ENDPOINTS: Record<string, Endpoint> = {
  fastcardpay: start({ isAtReader: true, isOfOrder: false }),
  createandprocesspi: start({ isAtReader: true, isOfOrder: true }),
  createpi: start({ isAtReader: false, isOfOrder: true }),

  // The charge is looked up first, so an unknown one is refused before the reader loses what it
  // shows. Freeing comes before marking because it clears the mark on whatever charge this device
  // has there, which may be this very one.
  processonreader: (sent, device, { database }) =>
    database.transaction((transaction) => {
      const { id } = chargeFor(transaction, sent, device);
      freeReader(transaction, device);
      changeCharge(transaction, id, { isAtReader: true });
      return {};
    }),

  // The guest's total includes the tip, netCents does not: 1000 with a tip of 150 gives a total of
  // 1150 and a net of 1000.
  getpistatus(sent, device, { database }) {
    const { status, declined, amountCents, tipCents } = chargeFor(database, sent, device);
    return {
      status,
      lastPaymentError: declined ? { code: "card_declined", declineCode: declined, message: "" } : null,
      charge: { paid: status === "succeeded", amount: amountCents + tipCents },
      tipCents,
      totalPaidCents: amountCents + tipCents,
      netCents: amountCents,
    };
  },

  async linkpitoorder(sent, device, cloud) {
    const charge = chargeFor(cloud.database, sent, device);
    const order = orderOf(cloud, device, sent.orderId) ?? refuse("ORDER_UNKNOWN");
    const { id: orderId } = order;
    await cloud.database.transaction((transaction) => {
      // Read again inside the transaction, as another link may have come in between. Linking to
      // the same order twice passes; a different order is refused.
      const { orderId: paid } = readCharge(transaction, charge.id)!;
      if (paid !== "" && paid !== orderId) refuse("PAYMENT_OF_ANOTHER_ORDER");
      changeCharge(transaction, charge.id, { orderId });
      markAsCardOrder(transaction, order);
    });
    // the card may have been charged meanwhile
    await bookCharge(cloud, readCharge(cloud.database, charge.id)!);
    return {};
  },

  // Without a paymentIntentId, whatever this device has at its reader is taken off. The charge
  // keeps its status, but approve no longer accepts a card for it.
  cancelreaderaction: ({ paymentIntentId }, device, { database }) =>
    database.transaction((transaction) => {
      freeReader(transaction, device, textOf(paymentIntentId));
      return {};
    }),

  async simulatecard(_, { branch, deviceId }, cloud) {
    const charge = chargeAtReader(cloud.database, branch, deviceId);
    if (charge) await approve(cloud, charge.id, 0);
    return {};
  },

  // The device's secret is checked before this runs, so an ok also tells the screen that its
  // secret is accepted.
  terminalping: () => ({}),
};

/** The guest's card was charged. */
export async function approve(cloud: Cloud, id: string, tipCents: number): Promise<void> {
  const change = { status: "succeeded", isAtReader: false, tipCents, declined: "" } as const;
  await cloud.database.transaction((transaction) => {
    // a cancel that was confirmed meanwhile holds: the till counts on it
    if (waitsForCard(readCharge(transaction, id), cloud.now())) changeCharge(transaction, id, change);
  });
  // Runs even when the change above was not made: a cancelled charge has not succeeded, so
  // bookCharge returns at once.
  await bookCharge(cloud, readCharge(cloud.database, id)!);
}

/** It was not, and the reader goes on waiting for another one. */
export async function decline({ database, now }: Cloud, id: string): Promise<void> {
  // Status and isAtReader stay as they are, so a later card can still succeed; approve then clears
  // the reason kept here.
  await database.transaction((transaction) => {
    if (waitsForCard(readCharge(transaction, id), now()))
      changeCharge(transaction, id, { declined: "generic_decline" });
  });
}

/**
 * The functions behind a reader that the cloud drives. They know a device by its secret. `takesSimulated`: a screen may pay
 * with a card that is none, which anybody at a till could ask for.
 */
export function cardEndpoints(cloud: Cloud, { takesSimulated }: { takesSimulated: boolean }): Service {
  return {
    name: "cards",
    // An own key is asked for, since a path such as /cards/constructor would otherwise find a
    // member that every object inherits.
    takes: ({ url }) => Object.hasOwn(ENDPOINTS, PATH.exec(url.pathname)?.[1] ?? ""),
    async answer(call) {
      const name = PATH.exec(call.url.pathname)?.[1] ?? "";
      try {
        if (name === "simulatecard" && !takesSimulated) refuse("SIMULATION_OFF");
        const sent = await readSent(call);
        // deviceOf is evaluated as an argument, so it throws before the endpoint starts.
        const answer = await ENDPOINTS[name]!(sent, deviceOf(call, sent, cloud), cloud);
        sendJson(call.response, 200, { ok: true, ...answer });
      } catch (error) {
        if (!(error instanceof Refused || error instanceof Refusal)) throw error;
        // A Refusal from the shared order functions has no code of its own; its message serves as
        // one, with status 409.
        const refused = error instanceof Refused ? error : new Refused(error.message);
        sendJson(call.response, refused.http, { ok: false, error: refused.code, ...refused.details });
      }
    },
  };
}

async function readSent({ request, url, text }: Call): Promise<Fields> {
  // Query values arrive as texts, which is why start passes the amount through Number.
  if (request.method === "GET") return Object.fromEntries(url.searchParams);
  return recordOf(readJson(await text(LONGEST_OF_STRANGERS))) as Fields;
}

function deviceOf({ request }: Call, sent: Fields, { database }: Cloud): Device {
  const [branch, deviceId] = [textOf(sent.branchCode), textOf(sent.deviceId)];
  // The branch becomes part of a database path, where a slash would point to another place.
  if (branch === "" || branch.includes("/")) throw new Refused("UNKNOWN_DEVICE_BRANCH", {}, 403);
  const secret = deviceId.includes("/") ? undefined : deviceSecretOf(database, branch, deviceId);
  if (!secret) throw new Refused("DEVICE_SECRET_NOT_SET", {}, 401);
  // A missing header becomes an empty text, which never equals the secret, as an empty secret was
  // refused just above.
  const given = request.headers.authorization?.replace(/^Bearer /, "") ?? "";
  if (!isSameHash(given, secret)) throw new Refused("DEVICE_SECRET_INVALID", {}, 401);
  return { branch, deviceId };
}

/**
 * Makes a charge. The three functions that do share their keys: a known one gets its charge and touches no reader, a
 * refused one stays refused.
 */
function start({ isAtReader, isOfOrder }: { isAtReader: boolean; isOfOrder: boolean }): Endpoint {
  return async (sent, device, cloud) => {
    const key = textOf(sent.idempotencyKey) || refuse("IDEMPOTENCY_KEY_REQUIRED");
    const request = requestOf(device, key);
    const reference = textOf(isOfOrder ? sent.orderId : sent.localOrderRef);
    const answer = await cloud.database.transaction((transaction): Fields => {
      const before = answerBefore(transaction, request);
      if (before) return before;
      const named = orderOf(cloud, device, reference);
      // A fast payment's order, if it exists already, is only marked. The charge is made without
      // an orderId and its amount is not held against the balance; linkpitoorder sets the order
      // later.
      const order = isOfOrder ? named : undefined;
      const amountCents = Number(sent.amountCents);
      const asked = { reference, amountCents, order, now: cloud.now() };
      const refusal = refusalOf(transaction, device, asked);
      // Has to come before addCharge, or the new charge could be taken off the reader along with
      // the old one.
      if (!refusal && isAtReader) freeReader(transaction, device);
      if (!refusal && named) markAsCardOrder(transaction, named);
      const place = { ...device, reference, orderId: order?.id ?? "", amountCents };
      // A refusal is stored as data here and thrown only after the transaction, because throwing
      // at this point would skip keepAnswer and the same key could later get a different answer.
      const made: Fields = refusal
        ? { refused: refusal.code, details: refusal.details }
        : { id: addCharge(transaction, { ...place, isAtReader, at: cloud.now() }).id };
      keepAnswer(transaction, request, made);
      return made;
    });
    if (answer.refused) throw new Refused(textOf(answer.refused), recordOf(answer.details) as Fields);
    return { payment_intent: { id: answer.id! } };
  };
}

interface Asked {
  reference: string;
  amountCents: number;
  order: StoredOrder | undefined;
  now: number;
}

function refusalOf(
  transaction: Transaction,
  { branch }: Device,
  { reference, amountCents, order, now }: Asked,
): Refused | undefined {
  // A missing or unreadable amount is NaN and fails here, as do fractions such as 99.5. Of whole
  // cents, 49 is refused and 50 passes.
  if (!Number.isSafeInteger(amountCents) || amountCents < MIN_CARD_CENTS) {
    return new Refused("AMOUNT_BELOW_MIN", { minCardCents: MIN_CARD_CENTS });
  }
  // Empty names are dropped: charges without an order carry an empty orderId, and an empty
  // reference would match them all.
  const names = [reference, order?.id].filter(Boolean);
  // Looks at each reader of the branch, this device's own included, so two tills cannot take cards
  // for one order at the same time. A charge that was cancelled or has waited too long no longer
  // counts.
  const others = chargesAtReaders(transaction, branch).filter((charge) => waitsForCard(charge, now));
  if (others.some((charge) => names.includes(charge.reference) || names.includes(charge.orderId))) {
    return new Refused("CARD_PAYMENT_ALREADY_IN_PROGRESS");
  }
  if (!order) return undefined;
  const { due } = dueOf(order.order, "card", readBranchSettings(transaction, branch).serviceFees);
  // The exact balance passes: with 2000 due, 2000 is accepted and 2001 refused. Smaller amounts
  // are allowed as part payments.
  return amountCents > due ? new Refused("AMOUNT_EXCEEDS_BALANCE_DUE", { balanceDueCents: due }) : undefined;
}

function chargeFor(reader: Cloud["database"] | Transaction, sent: Fields, device: Device): CardCharge {
  const charge = readCharge(reader, textOf(sent.paymentIntentId));
  // A charge of another branch is answered just like one that does not exist. Devices of the same
  // branch may ask for each other's charges.
  return charge?.branch === device.branch ? charge : refuse("PAYMENT_UNKNOWN");
}

/** A fast payment can come before its order. */
function orderOf({ database }: Cloud, { branch }: Device, id: unknown): StoredOrder | undefined {
  try {
    return findOrder(database, branch, id);
  } catch (error) {
    // Only a refusal counts as having no such order; other errors go on, so that a failing
    // database is not mistaken for a missing order.
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

/**
 * Returning never lets it stand behind ?? and ||, where the compiler then knows that the value on
 * the left is present.
 */
function refuse(code: string): never {
  throw new Refused(code);
}
