import { randomUuid } from "../../base/ids";
import { readText, writeText } from "../../base/store";

/** Names this device in the orders that its order screen and its menu editor take. */
const PANEL_ID = "newPanelDeviceId";

export function getPanelDeviceId(): string {
  const known = readText(PANEL_ID);
  if (known) return known;
  const id = `newpanel-${randomUuid().replaceAll("-", "").slice(0, 6)}`;
  writeText(PANEL_ID, id);
  return id;
}
