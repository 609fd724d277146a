import { keysWith, remove } from "../../base/store";
import { noteChange } from "../outbox/journal";

/** The register keeps the guest with the rest of the order that it makes or changes. */
export const REGISTER_ORDER = "register:editing:v1";
/** Older versions of the order screen have left it beside their cart. */
const OLDER_DRAFT = "customerInfoDraft";

/** Of all screens and branches: when the account leaves the device. */
export function forgetCustomerInfoDrafts(): void {
  for (const key of [OLDER_DRAFT, REGISTER_ORDER].flatMap(keysWith)) {
    remove(key);
    noteChange(key);
  }
}
