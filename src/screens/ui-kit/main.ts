import { html, render } from "lit-html";
import { button } from "../../ui/controls/button";
import { askConfirm, askSecret, showMessage } from "../../ui/overlays/dialog";
import { showToast } from "../../ui/overlays/toast";

render(
  html`${button({ label: "Toast", onTap: () => showToast("Order saved", "success", { ttlMs: -1 }) })}
${button({ label: "Confirm", look: "main", onTap: () => askConfirm({ title: "Confirm", message: "Are you sure?" }) })}
${button({ label: "PIN", look: "pay", onTap: () => askSecret({ title: "PIN Required", subtitle: "Enter PIN", message: "Enter PIN to continue.", placeholder: "PIN", emptyText: "Enter PIN.", keypad: true }) })}
${button({ label: "Message", onTap: () => showMessage("This restaurant has no branch configured yet.") })}`,
  document.body,
);
