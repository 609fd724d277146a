/*
 * Asks for the order's type and the guest's name, phone and address in one dialog. The dialog
 * works on a draft, which goes into the screen's state only when it is saved and valid. Both ways
 * in share this dialog and differ in the type proposed for a new guest and in who hears the
 * answer. Each change of the draft draws the dialog again, since the type decides which fields are
 * needed.
 */
import { html, nothing } from "lit-html";
import {
  type CustomerInfo,
  type GuestText,
  guestTexts,
  ORDER_TYPES,
  validateCustomerOrderInfo,
} from "../../../services/orders/rules/customer-info";
import type { OrderType } from "../../../services/orders/rules/order-document";
import { button } from "../../../ui/controls/button";
import { form, textArea, textField } from "../../../ui/controls/field";
import { openModal } from "../../../ui/overlays/modal";
import { change, getState } from "../state";
import "./dialogs.css";

/**
 * The types on offer, in the order in which ORDER_TYPES has them.
 */
const TILES = (Object.keys(ORDER_TYPES) as OrderType[]).filter((type) => ORDER_TYPES[type].isOffered);

/** The Customer button. Who is asked for a name mostly comes to fetch the order. */
export function openCustomer(): void {
  // Nobody waits for the answer here; the saved guest in the state is all that counts.
  ask("pickup", () => undefined);
}

/** Asks for what the order's type still needs. Answers whether it is known now. */
export function askCustomer(): Promise<boolean> {
  // The promise stays open as long as the dialog does, and gives false when it is cancelled or
  // dismissed.
  return new Promise((resolve) => ask("walkin", resolve));
}

/**
 * Calls answer through close, after the dialog is gone, for Save, Cancel and dismissal alike.
 */
function ask(usualType: OrderType, answer: (isSaved: boolean) => void): void {
  const { guest } = getState();
  // Only a walk-in without any text counts as new. Once something is known, the type is kept as it
  // was chosen.
  const isNew = guest.orderType === "walkin" && !guestTexts(guest).some(Boolean);
  // A draft: set replaces it with a copy and leaves the guest in the state alone, so Cancel has
  // nothing to undo.
  let info: CustomerInfo = isNew ? { ...guest, orderType: usualType } : guest;
  let error = "";
  const set = (patch: Partial<CustomerInfo>) => {
    info = { ...info, ...patch };
    // The old complaint goes with the first change; the next one comes with the next Save.
    error = "";
    modal.redraw();
  };
  // Reads the type of the draft, so another tile changes the marks at once and brings or removes
  // the address field.
  const needs = (text: GuestText) => ORDER_TYPES[info.orderType].needs.includes(text);
  const close = (isSaved: boolean) => {
    modal.close();
    answer(isSaved);
  };
  const save = () => {
    // No complaint comes as undefined and becomes "", which both lets the save go on and empties
    // the error line.
    error = validateCustomerOrderInfo(info) ?? "";
    if (error) {
      modal.redraw();
      return;
    }
    const { orderType, name, phone, deliveryAddress } = info;
    // The state changes before the answer is given, so whoever awaited it finds the new guest
    // there.
    change({
      guest: { orderType, name: name.trim(), phone: phone.trim(), deliveryAddress: deliveryAddress.trim() },
    });
    close(true);
  };
  const modal = openModal({
    title: "Order Info",
    size: "medium",
    ignoreEscape: true,
    onDismiss: () => close(false),
    // nobody asks the guest for his address a second time
    get ignoreTapBeside() {
      // A getter, so that each reading compares the draft as it is now with the guest as he was
      // when the dialog opened. Typing something and taking it back counts as no change.
      return guestTexts(info).join("\n") !== guestTexts(guest).join("\n");
    },
    content: () => html`<div id="customerOrderModal">
      ${form(
        save,
        html`<div class="order-types" role="group" aria-label="Order type">
            ${TILES.map((type) => tile(type, info.orderType, (orderType) => set({ orderType })))}
          </div>
          ${textField({
            name: "customerNameInput",
            label: "Name",
            placeholder: "Customer name",
            value: info.name,
            mark: markOf(needs("name")),
            onInput: (name) => set({ name }),
          })}
          ${textField({
            name: "customerPhoneInput",
            label: "Phone",
            placeholder: "Phone number",
            value: info.phone,
            type: "tel",
            mark: markOf(info.orderType !== "walkin"),
            onInput: (phone) => set({ phone }),
          })}
          ${
            needs("deliveryAddress")
              ? textArea({
                  name: "customerAddressInput",
                  label: "Address",
                  placeholder: "Delivery address",
                  value: info.deliveryAddress,
                  mark: markOf(true),
                  onInput: (deliveryAddress) => set({ deliveryAddress }),
                })
              : nothing
          }
          <p id="customerOrderModalError" class="order-info-error" role="alert">${error}</p>
          <div class="ui-modal-actions">
            ${button({ label: "Cancel", onTap: () => close(false) })}
            ${button({ label: "Save", look: "main" })}
          </div>`,
      )}
    </div>`,
  });
  // Has to come after openModal, as the field is looked up in the page.
  document.getElementById("customerPhoneInput")?.focus();
}

const markOf = (isRequired: boolean) => (isRequired ? "(required)" : "(optional)");

/**
 * Only reports the tap; the tile looks chosen once the draft has changed and is drawn again.
 * Without type="button" a tap would submit the form it stands in.
 */
function tile(type: OrderType, chosen: OrderType, onChoose: (type: OrderType) => void) {
  const isChosen = type === chosen;
  return html`<button
    type="button"
    class="choice-chip order-type-tile ${isChosen ? "is-selected" : ""}"
    data-order-type=${type}
    aria-pressed=${isChosen ? "true" : "false"}
    @click=${() => onChoose(type)}
  >${ORDER_TYPES[type].word}</button>`;
}
