/*
 * Draws the buttons for the order and its dish, along with the tools for leaving, settings and
 * Admin Mode. Each drawing reads the shared state afresh, and a tap opens a dialog or changes that
 * state; nothing is stored here. Nearly all buttons go through barButton, which settles in one
 * place how a set, missing, quiet or locked button looks and what a tap on it does.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { moneyText, toCents } from "../../../base/money";
import { ORDER_TYPES } from "../../../services/orders/rules/customer-info";
import { readyTimeText } from "../../../services/orders/rules/ready-time";
import { isTableScreen } from "../../../services/platform/order-screen-form";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import { showToast } from "../../../ui/overlays/toast";
import { type SignName, sign } from "../../../ui/signs";
import { presetOf } from "../cart/add";
import { openCustomer } from "../dialogs/customer";
import { openDiscount } from "../dialogs/discount";
import { openNote } from "../dialogs/note";
import { openQuantity } from "../dialogs/quantity";
import { openReadyTime } from "../dialogs/ready-time";
import { menuUpdateButton } from "../menu/update-gate";
import { openLate, switchAdminMode } from "../open-late";
import { findMissingGuestInfo, getReadyAt } from "../session/details";
import { leaveScreen } from "../session/leave";
import { lockedTerms } from "../session/lock";
import { change, getState, place } from "../state";
import "./bar.css";

/** What is said of the order as a whole. What is set shows under the name of its button, which keeps its width. */
export function orderButtons(): TemplateResult {
  const { discount, isAdminMode, isTaxExempt } = getState();
  const readyAt = getReadyAt();
  const locked = lockedTerms();
  // False without a discount or for an amount, so the label falls back to money text. A percent
  // discount of 10 gives "10%".
  const percent = discount?.type === "percent" && `${discount.value}%`;
  // The tools at the end are left out only when place is "own" and Admin Mode is off. The ready
  // time shows just the last five characters of its text, and its clearing button exists only
  // while a time is set.
  return html`
    ${dishButtons()}
    ${barButton({ id: "discountBtn", label: "Discount", sign: "tag", set: discount ? percent || moneyText(toCents(discount.value)) : "", locked, onTap: openDiscount })}
    ${barButton({ id: "taxExemptBtn", label: "Tax Exempt", sign: "receipt", isSet: isTaxExempt, locked, onTap: toggleTaxExempt })}
    ${barButton({ id: "holdBtn", label: "Hold", sign: "hold", onTap: hold })}
    ${customerButton()}
    <span id="m2ReadyTimeRow" class="bar-ready">
      <button type="button" id="m2ReadyTimeBtn" class="bar-button ${readyAt ? "set" : ""}" title="Set ready time" aria-label="Set ready time" @click=${openReadyTime}>
        ${sign("clock")}${readyAt ? html`<b class="ui-number">${readyTimeText(readyAt).slice(-5)}</b>` : nothing}
      </button>
      ${
        readyAt
          ? html`<button type="button" id="m2ReadyTimeClear" class="bar-button quiet" title="Clear" aria-label="Clear ready time" @click=${() => change({ readyAt: undefined })}>
              ${sign("cross")}
            </button>`
          : nothing
      }
    </span>
    ${place === "own" && !isAdminMode ? nothing : screenTools()}`;
}

/** What is said of a dish. */
export function dishButtons(): TemplateResult {
  // With no dish picked this asks for the preset of an empty id, which normally gives quantity 1
  // and no note, so both buttons look unset. A quantity of 2 shows as "× 2", while 1 shows
  // nothing.
  const { note, quantity } = presetOf(getState().picks?.path[1] ?? "");
  return html`${barButton({ id: "noteBtn", label: "Note", sign: "note", set: note, onTap: openNote })}
    ${barButton({ id: "qtyBtn", label: "Qty", sign: "number", set: quantity > 1 ? `× ${quantity}` : "", onTap: openQuantity })}`;
}

export function screenTools(): TemplateResult {
  return html`<span class="bar-end">${wayOut()}${toolButton()}</span>`;
}

/** In a frame the way back; alone what the screen around it would have. */
function wayOut() {
  if (place !== "own") {
    return barButton({
      id: "embeddedBackBtn",
      label: "Back",
      sign: "back",
      isQuiet: true,
      onTap: leaveScreen,
    });
  }
  // Which settings to open is decided at the tap, and only that module is then loaded.
  const onTap = () =>
    openLate("Settings", async () =>
      isTableScreen()
        ? (await import("../settings/table-settings")).openTableSettings()
        : (await import("../settings/settings")).openSettings(),
    );
  return barButton({ id: "settingsIcon", label: "Settings", sign: "gear", isQuiet: true, onTap });
}

/** A menu that waits has the place of its tools: nobody edits one that is about to be replaced. */
function toolButton() {
  const { isAdminMode } = getState();
  // In Admin Mode a waiting update is not even asked for, since its button would take the place of
  // Exit Admin, the way out.
  const update = isAdminMode ? nothing : menuUpdateButton();
  if (update !== nothing) return update;
  // On a table screen the button stays visible, but a tap gives the reason instead of switching.
  return barButton({
    id: "adminToggleHeader",
    label: isAdminMode ? "Exit Admin" : "Admin Mode",
    sign: "pencil",
    isQuiet: !isAdminMode,
    locked: isTableScreen() ? "The menu is arranged at the counter." : undefined,
    onTap: switchAdminMode,
  });
}

function customerButton() {
  const { guest } = getState();
  const { orderType, name, phone } = guest;
  // The name comes first, then the phone, then the word for the order type. A walk-in with neither
  // name nor phone leaves this empty, so the button does not look set.
  const set = name || phone || (orderType === "walkin" ? "" : ORDER_TYPES[orderType].word);
  const isMissing = findMissingGuestInfo() !== undefined;
  return barButton({
    id: "customerBtn",
    label: "Customer",
    sign: "person",
    set,
    isMissing,
    onTap: openCustomer,
  });
}

function toggleTaxExempt(): void {
  // a hurried second tap would charge the tax again
  ignoreSecondTap();
  // Flips what the state holds at the moment of the tap, not what was drawn.
  change({ isTaxExempt: !getState().isTaxExempt });
}

function hold(): void {
  showToast("Hold: coming soon.", "info", { place: "left", ttlMs: 2600 });
}

/**
 * Both set and isSet give the button its "set" look. Only set adds a second text, and only isSet
 * makes it a toggle for assistive technology, so a button without isSet has no aria-pressed at
 * all.
 */
interface BarButton {
  id: string;
  label: string;
  sign: SignName;
  onTap: () => void;
  /** What it is set to. */
  set?: string;
  /** For a button that is only on or off. */
  isSet?: boolean;
  /** Something that the order needs has not been said yet. */
  isMissing?: boolean;
  /** Why it cannot be used now. */
  locked?: string | undefined;
  /** Nothing that is tapped for an order. */
  isQuiet?: boolean;
}

function barButton({ id, label, onTap, set = "", isSet, isMissing, locked, ...look }: BarButton) {
  // A locked button is marked with aria-disabled rather than disabled, because a disabled one
  // would get no click and could not say why it is locked.
  const tap = () => (locked ? showToast(locked, "info", { place: "left" }) : onTap());
  // Entries that do not apply are false, undefined or empty and are filtered out below, so a quiet
  // button that is set ends up with "bar-button set quiet".
  const styles = ["bar-button", (set || isSet) && "set", isMissing && "missing", look.isQuiet && "quiet"];
  return html`<button
    type="button"
    id=${id}
    class=${styles.filter(Boolean).join(" ")}
    title=${locked ?? label}
    aria-disabled=${locked ? "true" : nothing}
    aria-pressed=${isSet === undefined ? nothing : isSet ? "true" : "false"}
    @click=${tap}
  >${sign(look.sign)}<span><b>${label}</b>${set ? html`<small>${set}</small>` : nothing}</span></button>`;
}
