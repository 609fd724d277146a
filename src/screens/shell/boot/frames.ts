import { findRestaurantContext } from "../../../services/identity/context";
import { getActiveViewIdSafe } from "../../../services/menu/place";
import { type OrderRow, orderIdOf } from "../../../services/orders/rules/order-row";
import { recovered } from "../../../services/outbox/journal";
import { startSwitches } from "../../../services/platform/start-settings";
import { findFrame } from "../find-frame";
import { getWindowName } from "../window-name";

/**
 * The order screen and the payment screen open in frames of the shell. They are loaded ahead, so that a tap on New
 * Order or Pay finds them ready; an overlay keeps its frame when the address is the same.
 */

/** The order screen for the branch and view that the shell is at, unless the address names others. */
export function orderScreenAddress(asked = "m2.html?embedded=1"): string {
  const address = shellAddress(asked);
  const parameters = address.searchParams;
  if (!parameters.get("viewId") && !parameters.get("view")) parameters.set("viewId", getActiveViewIdSafe());
  const branch = findRestaurantContext()?.branch;
  if (!parameters.get("branchId") && branch) parameters.set("branchId", branch);
  parameters.set("window", getWindowName());
  return address.pathname + address.search;
}

/** The payment screen for the selected order, unless the address names another. */
export function paymentScreenAddress(asked = "payment.html?prewarm=1", selected?: OrderRow): string {
  const address = shellAddress(asked);
  const parameters = address.searchParams;
  const orderId = selected ? orderIdOf(selected) : "";
  if (!parameters.get("orderId") && orderId !== "") {
    parameters.set("orderId", orderId);
  }
  return address.pathname + address.search;
}

function shellAddress(asked: string): URL {
  const address = new URL(asked, location.href);
  address.searchParams.set("shell", "v2");
  address.searchParams.set("local", "1");
  return address;
}

/** Both are warm soon after the board has drawn, unless the device asks for none: a slow one may have no room for them. */
export function prewarmFrames(): void {
  const isWanted = (name: Parameters<typeof startSwitches>[0]) =>
    startSwitches(name).find((wish) => wish !== undefined) ?? true;
  // it reads its cart as soon as it is loaded
  const warmOrderScreen = () => recovered.then(() => warm(findFrame("m2Frame"), orderScreenAddress()));
  if (isWanted("m2Prewarm")) setTimeout(warmOrderScreen, 120);
  if (isWanted("paymentPrewarm"))
    setTimeout(() => warm(findFrame("paymentFrame"), paymentScreenAddress()), 300);
}

function warm(frame: HTMLIFrameElement | null, address: string): void {
  // somebody may have been faster
  if (frame?.src === "") frame.src = address;
}

/** A loaded order screen goes along when the shell's view changes. Under somebody's hands it waits until they are done. */
export function refreshM2IfBranchChanged(): void {
  const frame = findFrame("m2Frame");
  const overlay = frame?.closest(".open");
  if (overlay) {
    closing.disconnect();
    closing.observe(overlay, { attributeFilter: ["class"] });
    return;
  }
  const loaded = frame && addressOf(frame);
  if (!loaded) return;
  const wanted = new URL(orderScreenAddress(), location.href);
  const isSame = ["viewId", "branchId"].every(
    (name) => wanted.searchParams.get(name) === loaded.searchParams.get(name),
  );
  if (!isSame) frame.src = wanted.href;
}

const closing = new MutationObserver(() => {
  closing.disconnect();
  refreshM2IfBranchChanged();
});

/** Where the frame really is, wherever its screen has gone by itself; nothing while it is blank or could not be loaded. */
function addressOf(frame: HTMLIFrameElement): URL | undefined {
  const address = frame.contentDocument?.URL ?? "about:blank";
  return address === "about:blank" ? undefined : new URL(address);
}
