import { messageOf, textOf } from "../../base/text";
import { withLimit } from "../../base/wait";
import { showToast } from "../../ui/overlays/toast";
import { reportApproval } from "./approval-reports";
import {
  canKeepPins,
  countGuess,
  findOnDevice,
  forgetPin,
  isDeviceBound,
  type KnownPin,
  keepOnDevice,
  takeGuessBack,
} from "./device-pins";
import { forgetOutdatedPins } from "./outdated-pins";
import { approvalOf, type PinApproval, verifyEmployeePinCloud } from "./pin-check";
import { type ActionNote, openPermPinModal, type PinOutcome } from "./prompts";
import { isAllowedNow } from "./roles";
import { isUnchecked, TOO_MANY_GUESSES } from "./rules/guesses";
import { normalisePin } from "./rules/pin";
import { nameOfRight, type PermissionKey } from "./rules/rights";

/**
 * The gate of the shell's own actions. The device answers when it knows the PIN, so that the drawer opens without
 * the cloud, unless that says at once that it no longer counts. Else the cloud is asked. Who is at work stays as it was.
 * `wayOut` tells whoever the cloud cannot be asked about what to do until then.
 */
export async function psRequirePin(
  key: PermissionKey,
  note: ActionNote = {},
  wayOut = "",
): Promise<PinApproval | undefined> {
  const texts = { subtitle: "Local verification", message: note.reason || `PIN required for: ${key}` };
  let wasRefused = false;
  const approval = await openPermPinModal(texts, async (entry) => {
    const outcome = await check(entry, key, note, wayOut);
    wasRefused = "refused" in outcome;
    return outcome;
  });
  if (!approval && wasRefused && !ANSWERED_BY_PAGE.has(key))
    showToast("Not allowed.", "error", { ttlMs: 2_500 });
  return approval;
}

/** Their pages say beside the control why it stays as it was. */
const ANSWERED_BY_PAGE = new Set<PermissionKey>(["changeService", "changeView"]);

async function check(
  pin: string,
  key: PermissionKey,
  { reason = key, action = key }: ActionNote,
  wayOut: string,
): Promise<PinOutcome<PinApproval>> {
  if (normalisePin(pin) === "") return { refused: INVALID };
  if (!(await countGuess())) return { refused: TOO_MANY_GUESSES };
  const known = await findOnDevice(pin, key);
  if (known && (await stillCounts(known, pin, key))) {
    await takeGuessBack();
    reportApproval(known, { requiredPermissionKey: key, reason, action });
    return { result: { employee: known.employee, pin, pinMark: known.pinMark } };
  }

  const isFirst = !isDeviceBound();
  const request = { pin, requiredPermissionKey: key, reason, action };
  try {
    const answer = await verifyEmployeePinCloud(request);
    if (answer.valid) await takeGuessBack();
    const approval = approvalOf(answer, request);
    if (!approval) return { refused: answer.error || INVALID };
    const { employee, pinMark } = approval;
    const accepted = { employee, pinMark, pinSetAt: answer.pinSetAt };
    const keep = () => keepOnDevice(pin, key, accepted);
    await keep();
    // who has left must not go on holding the place of the one PIN that is kept for good
    forgetOutdatedPins(accepted).then((hasForgotten) => (hasForgotten ? keep() : undefined));
    if (!canKeepPins) sayOnlineOnly();
    else if (isFirst && isDeviceBound())
      showToast("Local PIN synced for this device.", "success", { ttlMs: 2_200 });
    return { result: approval };
  } catch (error) {
    const what = isFirst ? "Initial local PIN sync failed:" : "Cloud PIN fallback failed (offline?):";
    console.warn(`[V2] ${what}`, messageOf(error));
    return { refused: `${whyUnknown(key, isFirst)} ${wayOut}`.trim() };
  }
}

/** The PIN may be right: only the cloud knows. */
function whyUnknown(key: PermissionKey, isFirst: boolean): string {
  if (!canKeepPins) return "This device checks PINs only online.";
  if (isFirst) return "PIN setup requires one successful online verification.";
  return `This PIN was not used for "${nameOfRight(key)}" on this device in the last six hours. That needs the connection once.`;
}

const INVALID = "Invalid PIN.";

/** So long somebody waits at the drawer for a cloud that is slow. */
const AT_ONCE = 400;

/**
 * Whoever was switched off, or whose role is another or may do less by now, opens nothing by what the device knows while the
 * cloud can say so. It logs each question about a right, and the device reports what it opens: so the role is read instead.
 */
async function stillCounts(
  { employee, pinMark }: KnownPin,
  pin: string,
  key: PermissionKey,
): Promise<boolean> {
  const [answer, isAllowed] = await Promise.all([
    withLimit(verifyEmployeePinCloud({ pin }), AT_ONCE).catch(() => undefined),
    withLimit(isAllowedNow(employee.roleId, key), AT_ONCE).catch(() => true),
  ]);
  const isSame = answer?.employeeId === employee.id && textOf(answer.roleId) === employee.roleId;
  if (isAllowed && (isSame || !answer || isUnchecked(answer.error))) return true;
  await forgetPin(employee.id, pinMark);
  return false;
}

let isOnlineOnlySaid = false;

function sayOnlineOnly(): void {
  if (!isOnlineOnlySaid) showToast("PIN accepted. This device checks PINs only online.", "info");
  isOnlineOnlySaid = true;
}
