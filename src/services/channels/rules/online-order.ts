import { firstText, recordOf } from "../../../base/text";
import { channelFields, readHours, WEEK_DAYS, type WeeklySchedule } from "./opening-hours";

/** What holds for a menu while guests order from it online. */
export interface OnlineMenu {
  hours: WeeklySchedule;
  /** Where guests of the restaurant's own ordering page pay by card; empty for none. */
  paymentLink: string;
}

type Fields = Record<string, unknown>;

export function readOnlineMenu(view: Fields): OnlineMenu {
  const { paymentLink } = recordOf(view.onlineOrder);
  return {
    hours: readHours(view, "onlineOrder"),
    paymentLink: firstText(paymentLink, view.onlineOrderPaymentLink),
  };
}

export function takesOnlineOrders(view: Fields): boolean {
  return recordOf(view.onlineOrder).enabled === true || view.onlineOrderEnabled === true;
}

/** Whether guests who have a link or a domain that leads to this menu can order from it, be it on one day of the week. */
export function isSoldOnline(view: Fields): boolean {
  const hours = readHours(view, "onlineOrder");
  return takesOnlineOrders(view) && WEEK_DAYS.some((day) => !hours[day].closed);
}

/** Whether a link to this menu has been given out. What it was, nobody can tell again. */
export function hasOrderLink(view: Fields): boolean {
  return firstText(recordOf(view.onlineOrder).tokenHash, view.onlineOrderTokenHash) !== "";
}

export function onlineFields(view: Fields, { hours, paymentLink }: OnlineMenu): Fields {
  return channelFields(view, "onlineOrder", { hours, paymentLink: paymentLink.trim() || null });
}

export function buildOnlineOrderLink(
  origin: string,
  { branch, viewId, token }: { branch: string; viewId: string; token: string },
): string {
  const values = Object.entries({ branch, viewId: viewId.trim() || "main", token });
  const query = values.map(([name, value]) => `${name}=${encodeURIComponent(value.trim())}`).join("&");
  return `${origin}/online-order.html?${query}`;
}

/** "https://Order.Example.com/menu" is "order.example.com"; what is no domain is none. */
export function normalizeOnlineDomainHostInput(typed: string): string {
  const [host = ""] = typed
    .trim()
    .toLowerCase()
    .replace(/^https?:\/\//, "")
    .split("/");
  return host.length <= 255 && /^[a-z\d.-]+(:\d+)?$/.test(host) ? host : "";
}

/** Who can open a page at this host. */
export type Reach = "everyone" | "network" | "machine";

export function reachOf(host: string): Reach {
  const name = host.replace(/:\d+$/, "");
  if (/^(.+\.)?localhost$|^127\.|^\[::1\]$/.test(name)) return "machine";
  const isPrivate = /^(10|192\.168|169\.254|172\.(1[6-9]|2\d|3[01]))\./.test(name);
  return isPrivate || /^[^.]+$|\.local$/.test(name) ? "network" : "everyone";
}

/** A name by which a menu can be told from the system's own pages: also one that only tries it out on this machine. */
export const isHostForGuests = (host: string) =>
  (reachOf(host) === "everyone" && /[a-z]/.test(host)) || /.\.localhost(:\d+)?$/.test(host);

/** Only names of the Internet have a certificate. */
export const addressOfHost = (host: string) => `${reachOf(host) === "everyone" ? "https" : "http"}://${host}`;
