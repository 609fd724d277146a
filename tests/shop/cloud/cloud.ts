import { mayRead, mayWrite } from "../../../local/access/rules";
import { PINS } from "../../../local/auth/secrets";
import { reconcileStripeOrder } from "../../../local/card-reader/book";
import { type CardCharge, newestCharges } from "../../../local/card-reader/charges";
import { approve, cardEndpoints, decline } from "../../../local/card-reader/endpoints";
import { commitWrites } from "../../../local/database/protocol/writes";
import { DatabaseRefusal } from "../../../local/database/refusal";
import {
  DocumentReference,
  type Fields,
  type StoredDocument,
  Timestamp,
  type Value,
} from "../../../local/database/types";
import { NAME } from "../../../local/database/values";
import { createOrderCheck } from "../../../local/functions/order-check";
import { syncOrderOps, withOrderOps } from "../../../local/functions/order-ops";
import { orderFunctions } from "../../../local/functions/orders";
import { createPayout } from "../../../local/functions/payouts";
import { type CallableFunctions, Refusal } from "../../../local/functions/types";
import type { FunctionName } from "../../../src/services/cloud/rules/functions";
import type { KitQuery } from "./connection";
import { openMemoryDatabase } from "./database";
import { mergeElsewhere, splitElsewhere } from "./elsewhere";
import { changePrice, writeMenu } from "./menu";
import { replaceCounter, replacePrinter, writePrinters } from "./printers";
import { type KitWrite, ROOT } from "./writes";

/** The cloud as devices reach it: its own functions and rules, over a database in memory. */
export interface ShopCloud {
  /** Takes and gives JSON. */
  call(name: string, request: string): Promise<Outcome>;
  /** A request to the card functions, as the browser sends it. */
  callCards(address: string, request: CardRequest): Promise<CardReply>;
  /** What stands at the readers, and what was charged. */
  charges(): CardCharge[];
  /** A guest's card is charged, unless the reader has let go of it. */
  tapCard(id: string): Promise<void>;
  /** It is refused, and another one can be held to the reader. */
  declineCard(id: string): Promise<void>;
  find(query: KitQuery): StoredDocument[];
  /** By their ids on the devices. Both answer false when it cannot be done any more. */
  split(id: string): Promise<boolean>;
  merge(ids: string[]): Promise<boolean>;
  changePrice(dish: { id: string; price: number }): Promise<void>;
  /** The one of the cold counter. Answers how somebody ticks the new one; nothing when it was replaced before. */
  replacePrinter(): Promise<(() => Promise<void>) | undefined>;
  /** By one with a new name. */
  replaceCounter(old: string, fresh: string): Promise<void>;
  /** Whether a printer still stands there. */
  hasPrinter(address: string): boolean;
  /** Carries out all of the client kit's writes or none. */
  commit(writes: KitWrite[]): Promise<Outcome>;
  /** Hears which documents have changed. */
  onChange(listener: (paths: readonly string[]) => void): void;
  /** Which orders do not add up, and in what, as the cloud's own check says. */
  findWrongOrders(): Promise<string[]>;
}

export type Outcome = { answer: string } | { refusal: { code: string; message: string } };

export interface CardRequest {
  method?: string;
  headers?: Record<string, string>;
  body?: string;
}

export interface CardReply {
  status: number;
  body: string;
}

export const BRANCH = "MAIN";
export const ACCOUNT = "shop";

const functions: CallableFunctions = { ...orderFunctions, syncOrderOps, reconcileStripeOrder, createPayout };

/** `menu` has the prices of what can be ordered. */
export async function openCloud(menu: ReadonlyMap<string, number>, now: () => number): Promise<ShopCloud> {
  const database = withOrderOps(openMemoryDatabase(now), now);
  await database.transaction((transaction) => {
    const printers = writePrinters(transaction, BRANCH);
    transaction.set(`branches/${BRANCH}/settings/config`, { taxRate: 8, ...printers });
    transaction.set(`restaurants/${ACCOUNT}`, { branchCode: BRANCH });
    writeMenu(transaction, BRANCH, menu);
    transaction.set(`branches/${BRANCH}/employees/ann`, { name: "Ann", roleId: "boss" });
    transaction.set(`${PINS}/${BRANCH}`, { hashes: { ann: "mark of ann" } });
  });
  const unplugged = new Set<string>();
  const caller = { uid: ACCOUNT, email: "", claims: {}, branches: [BRANCH] };
  const context = { database, caller, settings: { bootstrapPin: "" }, now };
  const cards = cardEndpoints(context, { takesSimulated: false });
  return {
    async callCards(address, { method = "GET", headers = {}, body = "" }) {
      const reply: CardReply = { status: 0, body: "" };
      const response = {
        writeHead(status: number) {
          reply.status = status;
        },
        end(text: string) {
          reply.body = text;
        },
      };
      const call = { request: { method, headers }, response, url: new URL(address), text: async () => body };
      await cards.answer(call as unknown as Parameters<typeof cards.answer>[0]);
      return reply;
    },
    charges: () => newestCharges(database),
    tapCard: (id) => approve(context, id, 0),
    declineCard: (id) => decline(context, id),
    async call(name, request) {
      try {
        const work = functions[name as FunctionName];
        if (!work) throw new Refusal("not-found", `There is no cloud function ${name}.`);
        return { answer: JSON.stringify((await work(JSON.parse(request) as Fields, context)) ?? null) };
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        return { refusal: { code: error.code, message: error.message } };
      }
    },
    find({ id, where = [], ...query }) {
      if (id !== undefined) return [database.get(`${query.collection}/${id}`) ?? []].flat();
      return database.query({
        ...query,
        where: where.map(([field, is, value]) => [
          field,
          is,
          field === NAME ? new DocumentReference(`${query.collection}/${value}`) : toValue(value),
        ]),
      });
    },
    split: (id) => splitElsewhere(database, BRANCH, id),
    merge: (ids) => mergeElsewhere(database, BRANCH, ids),
    changePrice: (dish) => changePrice(database, BRANCH, dish),
    async replacePrinter() {
      if (unplugged.size > 0) return undefined;
      const { address, tick } = await replacePrinter(database, BRANCH, now());
      unplugged.add(address);
      return () => tick(now());
    },
    replaceCounter: (...names) => replaceCounter(database, BRANCH, names),
    hasPrinter: (address) => !unplugged.has(address),
    async commit(writes) {
      try {
        await commitWrites({ database, access: { mayRead, mayWrite }, caller }, ROOT, writes);
        return { answer: "" };
      } catch (error) {
        if (!(error instanceof DatabaseRefusal)) throw error;
        return {
          refusal: { code: error.status.toLowerCase().replaceAll("_", "-"), message: error.message },
        };
      }
    },
    onChange: (listener) => database.onCommit((changes) => listener(changes.map(({ path }) => path))),
    async findWrongOrders() {
      const check = createOrderCheck(database, now);
      // what differs is believed the second time
      await check();
      await check();
      const days = database.query({ collection: `branches/${BRANCH}/reconciliationDaily` });
      return days.flatMap(({ path }) =>
        database
          .query({
            collection: `${path.replace("Daily", "Reports")}/orders`,
            where: [["match", "==", false]],
          })
          .map(({ fields }) => `${fields.orderNumber} (${fields.orderId}): ${fields.mismatchFields}`),
      );
    },
  };
}

function toValue(value: unknown): Value {
  if (value instanceof Date) return Timestamp.fromMillis(value.getTime());
  const isMoment = typeof value === "object" && value !== null && "toMillis" in value;
  return isMoment ? Timestamp.fromMillis((value as Timestamp).toMillis()) : (value as Value);
}
