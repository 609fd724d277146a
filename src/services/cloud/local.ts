import { readAddress } from "../../base/text";
import { type LocalCloud, readSettings } from "../platform/settings";
import { isSafari } from "./leaving";

/** Where the page reaches the local cloud. */
export function localAddress(): URL {
  return new URL(readSettings().localCloud?.address ?? location.origin);
}

/**
 * Where the page finds the local cloud's database. A browser opens six connections to one host and port, and
 * each page's database holds one or two, so each page has its own: on this machine a host name, as browsers
 * take every name below localhost for it; on another device a port. By https one connection carries all requests, and the
 * web server in front passes on the page's port alone.
 */
export function databaseAddress(
  { protocol, hostname, port }: URL,
  page: string,
  { ports }: LocalCloud,
): { host: string; port: number } {
  const own = Number(port || 80);
  if (hasOwnNames(hostname)) return { host: `${page}.localhost`, port: own };
  return { host: hostname, port: protocol === "https:" ? own : (ports[page] ?? own) };
}

/** Calls that hang must not keep others waiting, nor the next page, which comes from the page's own host. */
export function serviceHost({ hostname }: URL, page: string, service: "functions" | "sign-in"): string {
  return hasOwnNames(hostname) ? `${page}-${service}.localhost` : hostname;
}

export function signInAddress(): string {
  const here = localAddress();
  return `http://${serviceHost(here, pageName(), "sign-in")}:${here.port || 80}`;
}

/**
 * Whether the page can reach this machine by names below localhost. Older Macs know none, so there Safari goes the way of
 * other devices.
 */
const hasOwnNames = (hostname: string) =>
  /^(localhost|127\.0\.0\.1|\[::1\])$|\.localhost$/.test(hostname) && !isSafari();

export function pageName(): string {
  return /([\w-]+)\.html$/.exec(location.pathname)?.[1] ?? "index";
}

/**
 * A picture is stored with the address at which the device that uploaded it reaches the local cloud. Where that
 * fails, the same cloud has the picture at the page's own address.
 */
export function findLocalPictures(): void {
  const here = localAddress().origin;
  document.addEventListener(
    "error",
    ({ target }) => {
      if (!(target instanceof HTMLImageElement)) return;
      const address = readAddress(target.src);
      if (!address || address.origin === here || !address.pathname.startsWith("/v0/b/")) return;
      target.src = here + address.pathname + address.search;
    },
    // an image's failure does not rise through the page, it can only be met on its way down
    true,
  );
}
