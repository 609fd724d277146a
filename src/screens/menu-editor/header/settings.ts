/*
 * Shows a dialog with the ways out of the menu editor: the kitchen board, another screen, or the
 * logout. The first two pass through one PIN check before anything opens, while the logout calls a
 * hook that the sign-in fills. Whether the kitchen board is offered depends on the branch.
 */
import { html, nothing } from "lit-html";
import { openModeSwitcher } from "../../../services/devices/mode-switcher";
import { getRestaurantContext } from "../../../services/identity/context";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { type Button, button } from "../../../ui/controls/button";
import { openModal } from "../../../ui/overlays/modal";
import { logOut } from "./log-out";
import "./settings.css";

/** Other screens of the restaurant. A guest may stand here, so each way out asks for the PIN of somebody who may. */
export function openSettings(): void {
  const modal = openModal({
    title: "Settings",
    size: "medium",
    // Reads `modal` only when it runs, so it must not be called before openModal has returned.
    onDismiss: () => modal.close(),
    content: () => html`<div id="settingsModal" class="editor-settings">
      ${
        hasKitchenGroups(getRestaurantContext().branch)
          ? section(
              "Kitchen Optional Groups",
              "The order in which the kitchen reads what guests have chosen.",
              {
                label: "Open Board",
                onTap: () => void leave(() => location.assign("kitchen-optional-groups.html")),
              },
            )
          : nothing
      }
      ${section("Switch Screen", "Makes this device another screen of the restaurant.", { label: "Switch", onTap: () => void leave(openModeSwitcher) })}
      ${section("Account", "", { label: "Logout", onTap: () => logOut() })}
    </div>`,
  });
}

async function leave(go: () => void): Promise<void> {
  // When the PIN is refused `go` is never called, and the dialog is left as it was.
  if (await psRequirePin("modeChange", { reason: "Change Mode", action: "modeChange" })) go();
}

/** The main restaurant's kitchen keeps its own order. */
function hasKitchenGroups(branch: string): boolean {
  // Spelling is evened out first: " zel  main " becomes "ZEL_MAIN" and gets no board, "north side"
  // becomes "NORTH_SIDE" and gets one, a blank code gets none.
  const code = branch.trim().toUpperCase().replace(/\s+/g, "_");
  return code !== "" && code !== "ZEL_MAIN";
}

function section(title: string, text: string, action: Button) {
  return html`<section>
    <div><h3>${title}</h3>${text ? html`<p>${text}</p>` : nothing}</div>
    ${button(action)}
  </section>`;
}
