import { readText } from "../../base/store";
import { textOf } from "../../base/text";

/**
 * How a technician wants a screen to start: the page's address says it for this start, the device for all. Answers
 * what each of the two says, the address first; empty where it says nothing.
 */
export function startSettings(name: string, storedAs = `ps:v2:${name}`): [address: string, device: string] {
  return [textOf(new URLSearchParams(location.search).get(name)), textOf(readText(storedAs))];
}

/** The same for a yes or no; nothing where neither is said. */
export function startSwitches(name: string, storedAs?: string): (boolean | undefined)[] {
  return startSettings(name, storedAs).map((text) =>
    /^(1|true|0|false)$/i.test(text) ? /^(1|true)$/i.test(text) : undefined,
  );
}
