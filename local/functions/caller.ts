import { isRecord, textOf } from "../../src/base/text";
import type { Fields } from "../database/types";
import { type FunctionContext, Refusal } from "./types";

/**
 * The branch that a request is about. Many requests name none, so it is, in this order: the one it names, the
 * one that holds its order or its device, the account's main branch (a manager's of the session).
 */
export function branchOf(data: Fields, context: FunctionContext): string {
  const { branches } = context.caller;
  const named = textOf(data.branchCode) || (isRecord(data.metadata) ? textOf(data.metadata.branch) : "");
  if (named !== "") {
    if (branches.includes(named)) return named;
    throw new Refusal("permission-denied", `This account may not use the branch ${named}.`);
  }
  const [main] = branches;
  if (main === undefined) {
    throw new Refusal("permission-denied", "This account has no branch. Choose the restaurant again.");
  }
  return branchHolding(data, context, branches) ?? main;
}

function branchHolding(data: Fields, { database }: FunctionContext, branches: string[]): string | undefined {
  // a slash would make it the path of another document
  const [orderId, deviceId] = [data.orderId, data.deviceId].map((id) => textOf(id).replaceAll("/", ""));
  const places = [
    ...(orderId ? [`orders/${orderId}`, `orderIdempotency/${orderId}`] : []),
    ...(deviceId ? [`devices/${deviceId}`] : []),
  ];
  for (const place of places) {
    const holder = branches.find((branch) => database.get(`branches/${branch}/${place}`));
    if (holder !== undefined) return holder;
  }
  return undefined;
}
