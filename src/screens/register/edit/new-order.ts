/*
 * Asks how the guest gets a new order and, for pickup and delivery, for name, phone and time or
 * address, then begins the order in the edit state. The same form opens again while the order is
 * being made, and then changes its guest instead of beginning another. Nothing typed reaches the
 * edit state until the form is kept.
 */
import { html, nothing } from "lit-html";
import type { CustomerInfo } from "../../../services/orders/rules/customer-info";
import { WALK_IN } from "../../../services/orders/rules/customer-info";
import type { OrderType } from "../../../services/orders/rules/order-document";
import { button } from "../../../ui/controls/button";
import { form, textArea, textField } from "../../../ui/controls/field";
import { openModal } from "../../../ui/overlays/modal";
import { beginNewOrder, changeGuest, getEditing } from "./state";

const TYPES = [
  { id: "newOrderPickUpBtn", type: "pickup", label: "Pick Up" },
  { id: "newOrderWalkInBtn", type: "walkin", label: "Walk In" },
  { id: "newOrderDeliveryBtn", type: "delivery", label: "Delivery" },
] as const;

/** How the guest gets the order. Whoever stands at the counter is asked nothing more. */
export function startNewOrderFlow(): void {
  // Makes the tap handler for one type. It may name the modal declared below, because it runs only
  // on a tap, when that constant has its value.
  const choose = (type: OrderType) => () => {
    modal.close();
    // Pickup and delivery start from a copy of the walk-in guest with only the type changed, so
    // the form has a value for each field.
    if (type === "walkin") beginNewOrder(WALK_IN, "");
    else askGuest({ ...WALK_IN, orderType: type }, "");
  };
  const modal = openModal({
    name: "newOrderType",
    title: "New Order",
    size: "medium",
    onDismiss: () => modal.close(),
    content: () => html`<div class="register-types">
      ${TYPES.map(({ id, type, label }) => button({ id, label, large: true, look: type === "walkin" ? "main" : "plain", onTap: choose(type) }))}
    </div>`,
  });
}

/** While the order is being made: its guest may say the name last. */
export function openNewOrderCustomerInfoModal(): void {
  // Without an open order there is no guest, and nothing opens.
  const { guest, pickupTime } = getEditing() ?? {};
  if (guest) askGuest(guest, pickupTime ?? "");
}

/**
 * Other types get the general title, such as a walk-in whose name is added later.
 */
const TITLES: Partial<Record<OrderType, string>> = {
  pickup: "Pick Up Information",
  delivery: "Delivery Information",
};

function askGuest(given: CustomerInfo, givenTime: string): void {
  // Settled when the form opens. It decides whether keeping changes the guest or begins an order,
  // and what the buttons say.
  const isOpen = getEditing() !== undefined;
  let guest = given;
  let pickupTime = givenTime;
  const { orderType } = given;
  // Each input makes a new record and leaves the given one as it was, so the two can be compared
  // below.
  const set = (patch: Partial<CustomerInfo>) => {
    guest = { ...guest, ...patch };
    modal.redraw();
  };
  const keep = () => {
    modal.close();
    // A name of blanks only becomes empty. No field is required, so nothing is checked and the
    // form can be kept as it is.
    const said = { ...guest, name: guest.name.trim(), phone: guest.phone.trim() };
    const whole = { ...said, deliveryAddress: said.deliveryAddress.trim() };
    if (isOpen) changeGuest(whole, pickupTime);
    else beginNewOrder(whole, pickupTime);
  };
  // Drops what was typed: choosing a type again starts with an empty form.
  const back = () => {
    modal.close();
    startNewOrderFlow();
  };
  const modal = openModal({
    name: "newOrderInfo",
    title: TITLES[orderType] ?? "Customer Information",
    onDismiss: () => modal.close(),
    // A getter, because the answer changes with typing: a tap beside the form must not throw input
    // away. The guest is compared by record, so typing a letter and deleting it still counts as a
    // change, while a pickup time set back to its old value does not.
    get ignoreTapBeside() {
      return guest !== given || pickupTime !== givenTime;
    },
    // The time is asked for pickup only and the address for delivery only. The main button has no
    // handler of its own, as keep is given to the form. While an order is open, Done keeps the
    // input just as Save does.
    content: () => html`<div id="newOrderInfoForm">
      ${form(
        keep,
        html`${textField({
          name: "customerName",
          label: "Customer Name (Optional)",
          placeholder: "Enter customer name",
          value: guest.name,
          onInput: (name) => set({ name }),
        })}
        ${textField({
          name: "customerPhone",
          label: "Phone Number (Optional)",
          placeholder: "Enter phone number",
          type: "tel",
          value: guest.phone,
          onInput: (phone) => set({ phone }),
        })}
        ${
          orderType === "pickup"
            ? textField({
                name: "pickupTime",
                label: "Pick Up Time (Optional)",
                type: "datetime-local",
                value: pickupTime,
                onInput: (time) => {
                  pickupTime = time;
                  modal.redraw();
                },
              })
            : nothing
        }
        ${
          orderType === "delivery"
            ? textArea({
                name: "deliveryAddress",
                label: "Delivery Address (Optional)",
                rows: 3,
                placeholder: "Enter delivery address",
                value: guest.deliveryAddress,
                onInput: (deliveryAddress) => set({ deliveryAddress }),
              })
            : nothing
        }
        <div class="ui-modal-actions">
          ${button({ id: "newOrderInfoBackBtn", label: isOpen ? "Done" : "Back", onTap: isOpen ? keep : back })}
          ${button({ id: "newOrderInfoContinueBtn", label: isOpen ? "Save" : "Continue", look: "main" })}
        </div>`,
      )}
    </div>`,
  });
}
