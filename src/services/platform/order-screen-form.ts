import { firstText, textOf, wordOf } from "../../base/text";
import { startSettings } from "./start-settings";

/** In which form the order screen runs. Its address says so, and for one of them the device can. */

let read = { text: "", address: new URLSearchParams() };

/** Read once: each drawing asks several times. */
function address(): URLSearchParams {
  const text = location.search;
  if (text !== read.text) read = { text, address: new URLSearchParams(text) };
  return read.address;
}

const named = (...names: string[]) => wordOf(firstText(...names.map((name) => address().get(name))));

/** It stands at a table, without a shell or a header around it: what concerns the device is set here. */
export function isTableScreen(): boolean {
  return named("ui", "screen", "page") === "table" || named("systemType", "system") === "table";
}

/** It sells by what the device has: neither menu nor tax rate come from the cloud. What it takes is sent all the same. */
export function isLocalOnly(): boolean {
  const [asked, device] = startSettings("localOnly", "m2LocalOnly");
  const isFramed = named("shell") === "v2" && textOf(address().get("embedded")) === "1";
  return asked === "1" || (device === "1" && !isFramed);
}
