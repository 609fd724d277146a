import { keysWith, readJson, remove, writeJson } from "../../base/store";
import { branchKey } from "../identity/branch-key";
import { noteChange } from "../outbox/journal";
import { type CustomerInfo, readCustomerInfo, WALK_IN } from "./rules/customer-info";

/**
 * For whom the order is that a screen is making, so that it is still known after a reload. The page around the screen
 * names it, as several screens share a browser.
 */
const DRAFT = "customerInfoDraft";
/** The register keeps the guest with the rest of the order that it makes or changes. */
export const REGISTER_ORDER = "register:editing:v1";

const keyOf = (page: string) => branchKey(page === "" ? DRAFT : `${DRAFT}:${page}`);

export function loadCustomerInfoDraft(page = ""): CustomerInfo {
  return readJson(keyOf(page), readCustomerInfo) ?? WALK_IN;
}

export function saveCustomerInfoDraft(info: CustomerInfo, page = ""): void {
  const key = keyOf(page);
  if (info === WALK_IN) remove(key);
  else writeJson(key, info);
  // after a power cut the cart comes back, and must not meet the guest before
  noteChange(key);
}

/** Of all screens and branches: when the account leaves the device. */
export function forgetCustomerInfoDrafts(): void {
  for (const key of [DRAFT, REGISTER_ORDER].flatMap(keysWith)) {
    remove(key);
    noteChange(key);
  }
}
