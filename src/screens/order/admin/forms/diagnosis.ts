/*
 * Collects the account, its claims, the branch, the view and the state of the menu documents into
 * one record, which is logged and returned. Reads that fail become gaps in the record instead of
 * errors, so one refused document does not hide the rest. For some actions a trial write follows
 * the reads and shows whether the account may write quick records.
 */
import { doc, getDocFromServer, writeBatch } from "firebase/firestore";
import { timedId } from "../../../../base/ids";
import { isRecord, messageOf, recordOf, textOf } from "../../../../base/text";
import { SECOND } from "../../../../base/time";
import { withLimit } from "../../../../base/wait";
import { getCloud } from "../../../../services/cloud/client";
import { findRestaurantContext } from "../../../../services/identity/context";
import { menuPathFor, viewPathFor } from "../../../../services/menu/documents";
import { placeOf } from "../../../../services/menu/place";
import { getState } from "../../state";
import { mayStayHere } from "../state";

/** Everything that shows why an account may not change a menu, in one record of the console. */

const PATIENCE = 10 * SECOND;
/** Only what writes quick records tries such a write. */
const TRIES_WRITE = ["save_quick_item", "save_customization", "manual_check"];

export async function diagnoseCloud(about: unknown = {}): Promise<Record<string, unknown>> {
  // Takes whatever the caller has at hand: a record is kept as it is, and a plain text such as
  // "menu" becomes { note: "menu" }.
  const extra = isRecord(about) ? about : { note: String(about) };
  const { auth, database } = getCloud();
  const branch = findRestaurantContext()?.branch ?? null;
  const { viewId } = getState();
  const used = placeOf({ viewId });
  const user = auth.currentUser;
  // Asks the server and not the local cache, since a cached copy would not show what the account
  // may read now. No account, no branch, a refusal and a timeout all give undefined, which the
  // record shows as exists: null; false means that the server answered and has no such document.
  const read = async (path: string) =>
    user && branch
      ? withLimit(getDocFromServer(doc(database, path)), PATIENCE).catch(() => undefined)
      : undefined;

  // The true forces a new token, so claims changed since the last sign-in show up. Without a user,
  // or when the token fails, the reading goes on with no claims.
  const claims = recordOf(
    await (user && withLimit(user.getIdTokenResult(true), PATIENCE).then((token) => token.claims))?.catch(
      () => undefined,
    ),
  );
  const branchDocument = await read(`branches/${branch}`);
  const viewDocument = viewId ? await read(viewPathFor(used)) : undefined;
  const menuDocument = viewId ? await read(menuPathFor(used)) : undefined;
  // Needs an account, a complete place and an action on the list. Otherwise permTest says
  // attempted: false, which is not the same as a refused write.
  const canTry = user && used.branch && used.viewId && TRIES_WRITE.includes(textOf(extra.action));
  const record = {
    ts: new Date().toISOString(),
    extra,
    requireCloud: !mayStayHere(),
    branchLocal: branch,
    viewIdLocal: viewId || null,
    quickScope: {
      branchUsed: used.branch || null,
      viewUsed: used.viewId || null,
      menuPath: menuPathFor(used),
    },
    auth: {
      uid: user?.uid ?? null,
      email: user?.email ?? null,
      claims,
      isKioskLike: claims.deviceType === "kiosk" || claims.role === "kiosk" || claims.kiosk === true,
    },
    branchDoc: { exists: branchDocument?.exists() ?? null },
    viewDoc: { exists: viewDocument?.exists() ?? null, systemType: viewDocument?.get("systemType") ?? null },
    menuDoc: { exists: menuDocument?.exists() ?? null },
    permTest: canTry
      ? await tryWrite(menuPathFor(used))
      : { attempted: false, ok: null, errorCode: null, errorMessage: null },
  };
  console.warn("[M2 CLOUD DIAG]", record);
  return record;
}

/** The document goes with the change that makes it, so nobody finds it in the menu, however late both arrive. */
async function tryWrite(menuPath: string) {
  const { database } = getCloud();
  // A new id for each trial, so it does not touch a dish that exists.
  const trial = doc(database, `${menuPath}/m2QuickItems/${timedId("permTest", Date.now(), 6)}`);
  try {
    // Set and delete share one batch, which Firestore commits as a whole or not at all.
    const writes = writeBatch(database).set(trial, { __permTest: true, ts: Date.now() }, { merge: true });
    await withLimit(writes.delete(trial).commit(), PATIENCE);
  } catch (error) {
    // A refusal by the cloud brings a code; an error without one leaves null here, and its message
    // has to tell the reason.
    const code = textOf(recordOf(error).code) || null;
    return { attempted: true, ok: false, errorCode: code, errorMessage: messageOf(error) };
  }
  return { attempted: true, ok: true, errorCode: null, errorMessage: null };
}
