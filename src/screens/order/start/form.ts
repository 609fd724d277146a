import { firstText, wordOf } from "../../../base/text";

const address = new URLSearchParams(location.search);
const named = (...names: string[]) => wordOf(firstText(...names.map((name) => address.get(name))));

/** It stands at a table, without a shell or a header around it: what concerns the device is set here. */
export const isTableScreen =
  named("ui", "screen", "page") === "table" || named("systemType", "system") === "table";
