import { html, type TemplateResult } from "lit-html";
import { SECOND } from "../../../../base/time";
import { readTypedAmount, readTypedRate } from "../../../../base/typed-amount";
import { failureText } from "../../../../services/cloud/branch";
import { deviceChanges } from "../../../../services/devices/preferences";
import { getRestaurantContext } from "../../../../services/identity/context";
import type { FeeType } from "../../../../services/orders/rules/order-document";
import {
  changeServiceFee,
  feeFields,
  followServiceFees,
  getServiceFees,
} from "../../../../services/payments/fee-settings";
import { feesText, feeText } from "../../../../services/payments/rules/fee-texts";
import {
  SERVICE_FEES_DEFAULT_NAMES,
  type ServiceFee,
} from "../../../../services/payments/rules/service-fees";
import { psRequirePin } from "../../../../services/permissions/shell-gate";
import { checkBox, switchBox } from "../../../../ui/controls/choices";
import { numberField, selectField, textField } from "../../../../ui/controls/field";
import { showToast } from "../../../../ui/overlays/toast";
import type { OpenSettingsPage } from "../page";

type Flag = "applyCard" | "applyCash" | "sourceFront" | "sourceKiosk" | "sourceOnline";
const TENDERS: [Flag, string][] = [
  ["applyCard", "Card"],
  ["applyCash", "Cash"],
];
const SOURCES: [Flag, string][] = [
  ["sourceFront", "Front"],
  ["sourceKiosk", "Kiosk"],
  ["sourceOnline", "Online"],
];
const TYPES: Record<FeeType, { label: string; read: (typed: string) => number | undefined }> = {
  percent: { label: "Percent (%)", read: readTypedRate },
  fixed: { label: "Fixed ($)", read: readTypedAmount },
};
const TYPE_OPTIONS = Object.entries(TYPES).map(([value, { label }]) => ({ value, label }));

const LATE = "The cloud does not answer. The fees can be changed once the connection is back.";

/** One change of a fee, from its entry until the branch has it. */
interface Edit {
  slot: number;
  change: Partial<ServiceFee>;
  /** Somebody who may has approved it. */
  isOnItsWay: boolean;
}

/** What the branch charges on top, on every till. A change counts once the branch has it; until then the old fee holds. */
export const feesSection: OpenSettingsPage = ({ redraw }) => {
  const { branch } = getRestaurantContext();
  let edits: Edit[] = [];
  const typed = new Map<string, string>();
  /** Why there are none yet: what is changed before they are known would be changed from a guess. */
  let waiting = "Loading…";
  const say = (text: string) => {
    waiting = text;
    redraw();
  };
  const stopFollowing = followServiceFees(branch, () => say(""));
  const late = setTimeout(() => waiting && say(LATE), 10 * SECOND);

  const commit = async (slot: number, change: Partial<ServiceFee>) => {
    const edit: Edit = { slot, change, isOnItsWay: false };
    edits.push(edit);
    for (const field of Object.keys(change)) typed.delete(`${slot}${field}`);
    redraw();
    try {
      if (await psRequirePin("changeService", { reason: "Fees", action: "serviceFee" })) {
        edit.isOnItsWay = true;
        redraw();
        deviceChanges.add(feeFields(await changeServiceFee(branch, slot, change)));
      }
    } catch (error) {
      showToast(failureText(error, "The fee stays as it was. "), "error", { ttlMs: 6_500 });
    }
    edits = edits.filter((other) => other !== edit);
    redraw();
  };

  const feeBlock = (stored: ServiceFee, slot: number): TemplateResult => {
    const own = edits.filter((edit) => edit.slot === slot);
    const fee: ServiceFee = Object.assign({ ...stored }, ...own.map(({ change }) => change));
    const id = `settingsServiceFee${slot + 1}`;
    const typing = (field: string) => (text: string) => {
      typed.set(`${slot}${field}`, text);
      redraw();
    };
    const entry = (field: string) => typed.get(`${slot}${field}`);
    const leaveName = () => {
      const name = entry("name")?.trim();
      if (name) void commit(slot, { name });
      else typed.delete(`${slot}name`);
      redraw();
    };
    const leaveValue = () => {
      const entered = entry("value");
      if (entered === undefined) return;
      const value = TYPES[fee.type].read(entered);
      if (value !== undefined && value >= 0) return void commit(slot, { value });
      // taken for 0 it would end the fee on every till
      typed.delete(`${slot}value`);
      redraw();
      showToast(`"${entered}" is no amount, so the fee stays as it was.`, "error", { ttlMs: 6_500 });
    };
    const flags = (list: [Flag, string][]) =>
      list.map(([field, label]) =>
        checkBox({
          label,
          checked: fee[field],
          onChange: (checked) => void commit(slot, { [field]: checked }),
        }),
      );
    return html`<fieldset>
      <legend>Fee ${slot + 1}</legend>
      ${switchBox({ label: "Enabled", checked: fee.enabled, onChange: (enabled) => void commit(slot, { enabled }) })}
      <div @change=${leaveName}>
        ${textField({
          label: "Name",
          name: `${id}NameInput`,
          value: entry("name") ?? fee.name,
          placeholder: `e.g. ${SERVICE_FEES_DEFAULT_NAMES[slot]}`,
          onInput: typing("name"),
        })}
      </div>
      <div class="fee-value">
        ${selectField({
          label: "Type",
          name: `${id}TypeSelect`,
          value: fee.type,
          options: TYPE_OPTIONS,
          onInput: (type) => void commit(slot, { type: type as ServiceFee["type"] }),
        })}
        <div @change=${leaveValue}>
          ${numberField({
            label: "Value",
            name: `${id}ValueInput`,
            value: entry("value") ?? String(fee.value),
            placeholder: "0.00",
            onInput: typing("value"),
          })}
        </div>
      </div>
      <div class="fee-flags">${flags(TENDERS)}</div>
      <div class="fee-flags">${flags(SOURCES)}</div>
      <p id="${id}Hint" class="settings-hint">${own.some(({ isOnItsWay }) => isOnItsWay) ? "Saving…" : feeText(fee)}</p>
    </fieldset>`;
  };

  return {
    content() {
      const fees = getServiceFees();
      return html`<section id="settingsServiceFeeRow" class="settings-card">
        <h2>Fees</h2>
        <div class="fees ${waiting ? "unknown" : ""}">
          ${fees.map(feeBlock)}
          <p role="status">${waiting}</p>
        </div>
        <p id="settingsServiceFeeHint" class="fees-summary" role="status">${waiting ? "" : feesText(fees)}</p>
      </section>`;
    },
    end() {
      clearTimeout(late);
      stopFollowing();
    },
  };
};
