/*
 * Sets the font size and weight of the texts on the guests' display, with samples that show the
 * result. A change goes through `set`, which hands it to `changeCustomerText` and redraws; what is
 * typed waits in `typed` until the field is left. While the page is open it takes over the
 * branch's settings as they arrive, and `end` stops that. Saving for this device is a separate
 * step whose outcome stands in `hint` for six seconds.
 */
import { html, type TemplateResult } from "lit-html";
import { messageOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { showBranchSettings } from "../../../services/cloud/branch-settings";
import { getStoredDeviceId } from "../../../services/devices/binding";
import {
  type CustomerText,
  changeCustomerText,
  readCustomerTexts,
  saveCustomerTextsWithDevice,
  takeCustomerTexts,
} from "../../../services/devices/customer-screen";
import { getRestaurantContext } from "../../../services/identity/context";
import { button } from "../../../ui/controls/button";
import { numberField } from "../../../ui/controls/field";
import { showToast } from "../../../ui/overlays/toast";
import type { OpenSettingsPage } from "./page";
import "./customer-screen.css";

const SAMPLES = {
  OrderNumber: "#41",
  Phone: "(207) 555-0111",
  Name: "Maria Lopez",
  TimerLabel: "Waiting",
  TimerValue: "4:10",
};

/** How large the guests' display writes, for the whole branch. */
export const customerScreenPage: OpenSettingsPage = ({ redraw }) => {
  /** What stands in a field until it is left. */
  const typed = new Map<string, string>();
  let hint = "";
  let isSaving = false;
  let endOfHint: ReturnType<typeof setTimeout> | undefined;
  // a step from a size that another counter has changed since would undo that
  const stopFollowing = showBranchSettings(getRestaurantContext().branch, (settings) => {
    // Taken over before the redraw, because the drawing reads the texts anew and the step buttons
    // count from what it has read.
    takeCustomerTexts(settings);
    redraw();
  });

  const set = (name: CustomerText["name"], measure: "size" | "weight", value: unknown) => {
    // Dropped whether or not the value can be stored. The redraw then shows what
    // `readCustomerTexts` returns, and a refused entry does not stay in the field as if it
    // counted.
    typed.delete(`${name}${measure}`);
    if (changeCustomerText(name, measure, value) !== "stored")
      showToast(`This device's storage is full, so the ${measure} stays as it was.`, "error");
    redraw();
  };
  const field = (text: CustomerText, measure: "size" | "weight", label: string): TemplateResult => {
    const name = `${text.name}${measure}`;
    // The browser's change event bubbles from the input up to the wrapper below. A field without
    // an entry in `typed` has nothing to commit. The text is passed on as it was typed, without a
    // check here.
    const commit = () => typed.has(name) && set(text.name, measure, typed.get(name));
    return html`<div @change=${commit}>
      ${numberField({
        label,
        name: `settingsCustomer${text.name}${measure === "size" ? "SizeInput" : "WeightSelect"}`,
        value: typed.get(name) ?? String(text[measure]),
        ...(measure === "size" && { after: "px" }),
        onInput(value) {
          typed.set(name, value);
          redraw();
        },
      })}
    </div>`;
  };
  const row = (text: CustomerText): TemplateResult => {
    const id = `settingsCustomer${text.name}Size`;
    // Counts from the size of the last drawing: if that was 24, the buttons send 25 or 23. No
    // limit is applied here.
    const step = (by: number) => () => set(text.name, "size", text.size + by);
    return html`<li>
      <h2>${text.label}</h2>
      ${button({ id: `${id}MinusBtn`, label: "-1", title: `${text.label} −1`, look: "soft", onTap: step(-1) })}
      ${field(text, "size", "Size")}
      ${button({ id: `${id}PlusBtn`, label: "+1", title: `${text.label} +1`, look: "soft", onTap: step(1) })}
      ${field(text, "weight", "Weight")}
    </li>`;
  };
  const save = async () => {
    isSaving = true;
    // Cleared before the request starts, so that the outcome of an earlier save is not taken for
    // that of this one.
    hint = "";
    redraw();
    try {
      // Thrown inside the `try` so that a device without an id ends like a failed save: with a ❌
      // hint and the button free again.
      if (getStoredDeviceId() === "") throw new Error("Missing branch/device context.");
      await saveCustomerTextsWithDevice();
      hint = `✅ Saved for device: ${getStoredDeviceId()}`;
    } catch (error) {
      hint = `❌ ${messageOf(error) || "Save failed."}`;
    }
    isSaving = false;
    redraw();
    // Without this the timer of an earlier save would wipe the newer hint too soon: saved at 0 s
    // and again at 4 s, it would vanish at 6 s instead of 10 s.
    clearTimeout(endOfHint);
    endOfHint = setTimeout(() => {
      hint = "";
      redraw();
    }, 6 * SECOND);
  };

  return {
    content() {
      const texts = readCustomerTexts();
      return html`<section class="settings-card customer-screen">
        <p class="settings-hint">Controls customer.apk font size + weight (sync by branch).</p>
        <ul>${texts.map(row)}</ul>
        <div class="customer-sample" aria-hidden="true">
          ${texts.map(({ name, size, weight }) => html`<p style="font-size: ${size}px; font-weight: ${weight}">${SAMPLES[name]}</p>`)}
        </div>
        <div class="settings-actions">
          ${button({
            id: "settingsCustomerViewSaveDeviceBtn",
            label: isSaving ? "Saving..." : "Save This Device",
            busy: isSaving,
            onTap: () => void save(),
          })}
          <p id="settingsCustomerViewSaveHint" role="status">${hint}</p>
        </div>
      </section>`;
    },
    end: stopFollowing,
  };
};
