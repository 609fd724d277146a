import { messageOf, recordOf } from "../../../../base/text";
import { isRefused } from "../../../../services/cloud/rules/refused";
import { NOT_ALLOWED } from "../../../../services/menu/edits/unsent";

/** What staff read when the cloud's rules refuse a change of the menu, and what a technician finds in the console. */

export const DENIED = "❌ Cloud save denied. Check console for AUTH/CLAIMS + branchId details.";

/** Nothing for another failure. The diagnosis takes several calls, so it comes after the answer. */
export function explainRefusal(
  error: unknown,
  about: { action: string; [name: string]: unknown },
): string | undefined {
  if (!isRefused(error)) return undefined;
  const { code = "permission-denied" } = recordOf(error);
  import("./diagnosis")
    .then(({ diagnoseCloud }) => diagnoseCloud({ ...about, errCode: code, errMessage: messageOf(error) }))
    .catch(console.warn);
  return `${DENIED}\n${NOT_ALLOWED} Nothing was saved.`;
}
