import { keysWith, remove } from "../../base/store";
import { noteChange } from "../outbox/journal";

/** The register keeps the guest with the rest of the order that it makes or changes. */
export const REGISTER_ORDER = "register:editing:v1";
/** Older versions of the order screen have left the guest beside their cart. */
const OLDER_DRAFT = "customerInfoDraft";

/** When the account leaves the device: what was said of guests on any screen, in any branch, goes. */
export function forgetCustomerInfoDrafts(): void {
  for (const key of [OLDER_DRAFT, REGISTER_ORDER].flatMap(keysWith)) {
    remove(key);
    noteChange(key);
  }
}
