import { messageOf } from "../../base/text";
import { showToast } from "../../ui/overlays/toast";
import {
  canKeepPins,
  countGuess,
  findOnDevice,
  isDeviceBound,
  keepOnDevice,
  takeGuessBack,
} from "./device-pins";
import { approvalOf, type PinApproval, verifyEmployeePinCloud } from "./pin-check";
import { type ActionNote, openPermPinModal, showRefusal } from "./prompts";
import { TOO_MANY_GUESSES } from "./rules/guesses";
import { normalisePin } from "./rules/pin";
import type { PermissionKey } from "./rules/rights";

/**
 * The gate of the shell's own actions. The device answers when it knows the PIN, so that the drawer opens without
 * the cloud; else the cloud is asked. Who is at work stays as it was.
 */
export function psRequirePin(key: PermissionKey, note: ActionNote = {}): Promise<PinApproval | undefined> {
  const texts = { subtitle: "Local verification", message: note.reason || `PIN required for: ${key}` };
  return openPermPinModal(texts, (entry) => check(entry, key, note));
}

async function check(
  pin: string,
  key: PermissionKey,
  { reason = key, action = key }: ActionNote,
): Promise<PinApproval | undefined> {
  if (normalisePin(pin) === "") return undefined;
  if (!(await countGuess())) return showRefusal(TOO_MANY_GUESSES);
  const known = await findOnDevice(pin, key);
  if (known) {
    await takeGuessBack();
    return { employee: known, pin };
  }

  const isFirst = !isDeviceBound();
  const request = { pin, requiredPermissionKey: key, reason, action };
  let isOffline = false;
  try {
    const answer = await verifyEmployeePinCloud(request);
    if (answer.valid) await takeGuessBack();
    const approval = approvalOf(answer, request);
    if (approval) {
      const isKept = await keepOnDevice(pin, key, approval.employee);
      if (!canKeepPins) sayOnlineOnly();
      else if (isFirst && isKept) showToast("Local PIN synced for this device.", "success", { ttlMs: 2_200 });
      return approval;
    }
  } catch (error) {
    const what = isFirst ? "Initial local PIN sync failed:" : "Cloud PIN fallback failed (offline?):";
    console.warn(`[V2] ${what}`, messageOf(error));
    isOffline = true;
  }
  sayRefused(isFirst, isOffline);
  return undefined;
}

function sayRefused(isFirst: boolean, isOffline: boolean): void {
  if (!canKeepPins) {
    showToast(isOffline ? "This device checks PINs only online." : "Invalid PIN.", "error", { ttlMs: 2_800 });
  } else if (isFirst) {
    showToast("PIN setup requires one successful online verification.", "error", { ttlMs: 2_800 });
  } else {
    // the PIN may be right: only the cloud knows
    const reason = isOffline ? " (The cloud cannot be reached.)" : "";
    showToast(`Invalid PIN.${reason}`, "error", { ttlMs: 2_200 });
  }
}

let isOnlineOnlySaid = false;

function sayOnlineOnly(): void {
  if (!isOnlineOnlySaid) showToast("PIN accepted. This device checks PINs only online.", "info");
  isOnlineOnlySaid = true;
}
