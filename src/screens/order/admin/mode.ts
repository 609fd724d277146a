import { render } from "lit-html";
import type { Hook } from "../../../base/hook";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { dismissModals } from "../../../ui/overlays/modal";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import { beginEdit, beginNewOrder, hideScreen } from "../commands";
import { change, getState, onDraw } from "../state";
import { startAreaTools } from "./arrange/area-tools";
import { startDrags } from "./arrange/drags";
import { startCardTools } from "./card-tools";
import { startCopies } from "./copies/copies";
import { startForms } from "./forms/start";
import { adminHeader } from "./header";
import { adminModeEnded, selectItem } from "./state";
import { askToSell } from "./views/selector";
import "./admin.css";

/**
 * The switch between selling from the menu and arranging it. It is never stored: each start of the screen sells, and so
 * does each opening by the shell.
 */

let isAsking = false;
let wasOn = false;

export async function toggleAdminMode(): Promise<void> {
  if (getState().isAdminMode) {
    await askToSell();
    change({ isAdminMode: false });
    ignoreSecondTap();
    return;
  }
  if (isAsking) return;
  isAsking = true;
  const approval = await psRequirePin("manageMenu", { reason: "Admin Mode", action: "adminMode" });
  // an order may have begun meanwhile
  if (approval && isAsking) change({ isAdminMode: true });
  isAsking = false;
}

function leave(): void {
  isAsking = false;
  wasOn = false;
  adminModeEnded.emit();
  selectItem(undefined);
  dismissModals();
}

/** Nothing of the administrator's may stand over an order that the shell opens. */
function leaveBefore<Order extends unknown[]>(opening: Hook<Order, void>): void {
  opening.wrap((begin, ...order) => {
    if (isAsking || getState().isAdminMode) {
      change({ isAdminMode: false });
      leave();
    }
    begin(...order);
  });
}

leaveBefore(beginNewOrder);
leaveBefore(beginEdit);
leaveBefore(hideScreen);

const screen = document.querySelector<HTMLElement>(".order-screen")!;
const header = document.createElement("header");
header.className = "admin-header";

startCardTools();
startAreaTools();
startForms();
startCopies();
startDrags(screen.querySelector<HTMLElement>("#menuContainer")!);
// after the screen's own parts
onDraw(() => {
  const { isAdminMode } = getState();
  if (wasOn && !isAdminMode) leave();
  wasOn = isAdminMode;
  document.body.classList.toggle("admin-mode", isAdminMode);
  // nothing is sold from a menu that is being arranged
  for (const part of screen.querySelectorAll<HTMLElement>(".order-cart, .order-bar > :not(.bar-end)")) {
    part.inert = isAdminMode;
  }
  if (!isAdminMode) header.remove();
  else if (!header.isConnected) screen.prepend(header);
  if (isAdminMode) render(adminHeader(), header);
});
