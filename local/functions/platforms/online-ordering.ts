import { createHash } from "node:crypto";
import { randomText } from "../../../src/base/ids";
import { textOf } from "../../../src/base/text";
import { ORDER_HOSTS, ORDER_LINKS } from "../../auth/secrets";
import type { Reader } from "../../database/types";
import { type CallableFunction, Refusal } from "../types";
import { channelBranchOf } from "./caller";

/** The branch and view whose menu guests order from. */
export interface OrderPlace {
  branch: string;
  viewId: string;
}

const linkPath = ({ branch, viewId }: OrderPlace) => `${ORDER_LINKS}/${branch}:${viewId}`;
const hashOf = (token: string) => createHash("sha256").update(token).digest("base64url");

function readViewId(viewId: unknown): string {
  const id = textOf(viewId);
  if (id === "" || id.includes("/")) throw new Refusal("invalid-argument", "Please select a view first.");
  return id;
}

/** What is noted of it would make it anew, without a menu. */
function refuseDeleted(reader: Reader, { branch, viewId }: OrderPlace): void {
  if (reader.get(`branches/${branch}/views/${viewId}`)) return;
  throw new Refusal("failed-precondition", "This view was deleted meanwhile. Choose another one.");
}

/** A view has one link. Its token can be read here and now only: what is kept tells it again, not what it was. */
export const generateOnlineOrderToken: CallableFunction<"generateOnlineOrderToken"> = (data, context) => {
  const place = { branch: channelBranchOf(data, context), viewId: readViewId(data.viewId) };
  return context.database.transaction((transaction) => {
    refuseDeleted(transaction, place);
    const stored = textOf(transaction.get(linkPath(place))?.fields.tokenHash);
    const isKept = stored !== "" && data.rotate !== true;
    const token = randomText(32);
    const tokenHash = isKept ? stored : hashOf(token);
    transaction.set(linkPath(place), { ...place, tokenHash });
    // by this the editor knows that there is a link
    transaction.merge(`branches/${place.branch}/views/${place.viewId}`, { onlineOrder: { tokenHash } });
    return isKept ? { alreadyExists: true } : { token, alreadyExists: false };
  });
};

/** Whether the link still opens the view's online ordering. */
export function isOrderLink(reader: Reader, place: OrderPlace, token: string): boolean {
  return textOf(reader.get(linkPath(place))?.fields.tokenHash) === hashOf(token);
}

export const setOnlineDomainMapping: CallableFunction<"setOnlineDomainMapping"> = (data, context) => {
  const branch = channelBranchOf(data, context);
  const viewId = readViewId(data.viewId);
  const host = textOf(data.host).toLowerCase();
  if (host.length > 255 || !/^[a-z\d]([a-z\d.-]*[a-z\d])?(:\d{1,5})?$/.test(host)) {
    throw new Refusal(
      "invalid-argument",
      `"${host}" is no domain. Enter it without https:// and without a path.`,
    );
  }
  return context.database.transaction((transaction) => {
    const owner = findHost(transaction, host)?.branch;
    if (owner !== undefined && !context.caller.branches.includes(owner)) {
      throw new Refusal("permission-denied", `The domain ${host} belongs to another restaurant.`);
    }
    refuseDeleted(transaction, { branch, viewId });
    transaction.set(`${ORDER_HOSTS}/${host}`, { host, branch, viewId });
    return { host, viewId };
  });
};

/** What the root of a host leads to, if somebody has bound it. */
export function findHost(reader: Reader, host: string): OrderPlace | undefined {
  const fields = reader.get(`${ORDER_HOSTS}/${host}`)?.fields;
  return fields && { branch: textOf(fields.branch), viewId: textOf(fields.viewId) };
}
