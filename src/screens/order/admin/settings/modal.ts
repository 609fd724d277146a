import { openModal } from "../../../../ui/overlays/modal";
import { adminModeEnded } from "../state";
import { menuTools } from "./tools";
import "../../settings/settings.css";
import { html } from "lit-html";

/** In the shell's frame the order screen has no settings of its own, so Admin Mode brings these. */
export function openMenuSettings(): void {
  const close = () => {
    unlisten();
    modal.close();
  };
  const unlisten = adminModeEnded.listen(close);
  const tools = menuTools({ redraw: () => modal.redraw(), close });
  const modal = openModal({
    title: "Settings",
    size: "medium",
    onDismiss: close,
    content: () => html`<div class="order-settings">${tools()}</div>`,
  });
}
