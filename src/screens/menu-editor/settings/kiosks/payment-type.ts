import { html, nothing, type TemplateResult } from "lit-html";
import { messageOf, wordOf } from "../../../../base/text";
import { delay } from "../../../../base/wait";
import { type Kiosk, readKiosks, saveReaderSide, saveTakesCash } from "../../../../services/channels/kiosks";
import { type ReaderSide, readCashKiosks, readerSideOf } from "../../../../services/channels/rules/kiosks";
import { rowsNote } from "../../../../ui/content/rows";
import { button } from "../../../../ui/controls/button";
import { checkBox } from "../../../../ui/controls/choices";
import { rowSelect } from "../../../../ui/controls/field";
import { showToast } from "../../../../ui/overlays/toast";
import { failureOf } from "../form";
import type { KioskLogs } from "../logs/logs";
import type { SectionView, Settings } from "../section";

const SIDES = [
  { value: "right", label: "Right" },
  { value: "left", label: "Left" },
];

/**
 * Each kiosk by itself, on cards or on cash. A change counts once the cloud has it, as a kiosk hears of nothing else; until
 * then the row says so, and after a failure it is as before.
 */
export function paymentType(
  { branch, stored, redraw }: Settings,
  { health, readNews }: KioskLogs,
): SectionView {
  let kiosks: Kiosk[] | undefined;
  let failure: string | undefined;
  let isLoading = false;
  let status = { text: "", look: "" };
  /** Changes on their way, by kiosk. */
  const cash = new Map<string, boolean>();
  const sides = new Map<string, ReaderSide>();

  const isOnCash = (id: string) =>
    readCashKiosks(stored()?.kioskWithoutPaymentDeviceIds).map(wordOf).includes(wordOf(id));
  const sideOf = (id: string) => readerSideOf(stored()?.kioskReaderArrowByDeviceId, id);

  const load = async () => {
    isLoading = true;
    status = { text: "", look: "" };
    redraw();
    try {
      kiosks = await readKiosks(branch);
      failure = undefined;
    } catch (error) {
      failure = `Failed to load kiosks: ${messageOf(error)}`;
    }
    isLoading = false;
    redraw();
  };
  void load();
  const refresh = () => {
    void load();
    void readNews();
  };

  const change = async <Value>(
    { id, name }: Kiosk,
    value: Value,
    props: {
      changes: Map<string, Value>;
      save: () => Promise<void>;
      isStored: () => boolean;
      done: string;
      failed: string;
    },
  ) => {
    if (props.changes.has(id)) return;
    props.changes.set(id, value);
    redraw();
    try {
      await props.save();
      // the page hears of it a moment later, and until then the row would show the old state again
      for (let wait = 0; wait < 30 && !props.isStored(); wait++) await delay(100);
      status = {
        text: `Saved at ${new Date().toLocaleTimeString()} — ${name}: ${props.done}`,
        look: "setting-done",
      };
    } catch (error) {
      status = { text: failureOf(error, "Save failed: "), look: "setting-failed" };
      showToast(failureOf(error, `${props.failed} `), "error", { ttlMs: 6_500 });
    }
    props.changes.delete(id);
    redraw();
  };

  const row = (kiosk: Kiosk): TemplateResult => {
    const { id, name, isActive } = kiosk;
    const takesCash = cash.get(id) ?? isOnCash(id);
    const side = sides.get(id) ?? sideOf(id);
    const state = takesCash ? "Auto Cash" : "Card";
    const saveCash = (wanted: boolean) =>
      void change(kiosk, wanted, {
        changes: cash,
        save: () => saveTakesCash(branch, id, wanted),
        isStored: () => isOnCash(id) === wanted,
        done: wanted ? "Auto Cash" : "Card",
        failed: "Failed to update kiosk payment type:",
      });
    return html`<li>
      <p><b>${name}</b>${isActive ? nothing : html` <span class="is-retired">(inactive)</span>`}<small>${id}</small></p>
      <label>Arrow${rowSelect({
        label: `Arrow of ${name}`,
        name: `kioskArrow-${id}`,
        value: side,
        options: SIDES,
        disabled: sides.has(id),
        onInput: (chosen) =>
          void change(kiosk, chosen as ReaderSide, {
            changes: sides,
            save: () => saveReaderSide(branch, id, chosen as ReaderSide),
            isStored: () => sideOf(id) === chosen,
            done: `Arrow ${chosen === "left" ? "Left" : "Right"}`,
            failed: "Failed to update kiosk arrow direction:",
          }),
      })}</label>
      ${checkBox({
        label: cash.has(id) ? "Saving…" : state,
        checked: takesCash,
        disabled: cash.has(id),
        onChange: saveCash,
      })}
      ${isActive ? health({ id, takesCash: isOnCash(id), isSaving: cash.has(id), takeCash: () => saveCash(true) }) : nothing}
    </li>`;
  };

  const none = () => html`<p class="ui-notice ui-notice-warn">
    <span>No kiosk devices registered for branch <b>${branch}</b>. Open <b>Devices Management → Add New Device</b> and
    register at least one device with type <b>Public Kiosk</b>.</span>
  </p>`;

  const rows = (): TemplateResult => {
    if (failure !== undefined) {
      return rowsNote({ state: "failed", message: failure, retry: refresh }, "")!;
    }
    // a kiosk on cash must not look like one on cards
    if (!kiosks || !stored()) return rowsNote({ state: "loading", text: "Loading kiosks…" }, "")!;
    if (kiosks.length === 0) return none();
    return html`<ul id="kioskPaymentTypeList">${kiosks.map(row)}</ul>`;
  };

  const summary = () => {
    if (!kiosks || !stored() || failure !== undefined) return "";
    const count = `${kiosks.length} ${kiosks.length === 1 ? "kiosk" : "kiosks"}`;
    if (kiosks.length === 0) return `${count} — branch: ${branch}`;
    const onCash = kiosks.filter(({ id }) => isOnCash(id)).length;
    const left = kiosks.filter(({ id }) => sideOf(id) === "left").length;
    return `${count} — ${onCash} on Auto Cash, ${kiosks.length - onCash} on Card — Arrow: ${left} left, ${kiosks.length - left} right`;
  };

  return {
    content: () => {
      const isAllOnCash = stored()?.kioskWithoutPayment === true;
      return html`<header>
          <h3>Kiosk Payment Type</h3>
          ${button({ id: "refreshKioskPaymentTypeBtn", label: "Refresh", look: "quiet", busy: isLoading, onTap: refresh })}
        </header>
        <p class="setting-note">
          Per-kiosk auto-cash mode. When ON, that kiosk auto-completes orders as <b>Cash</b> (no card screen).
          Loads kiosks (Public Kiosk devices) for the current branch.
        </p>
        ${rows()}
        <p id="kioskPaymentTypeStatus" class="setting-note ${isAllOnCash ? "setting-waiting" : ""}">
          ${summary()}${isAllOnCash ? " • ⚠ Legacy branch-wide kill switch is currently ON; it will be cleared on next per-kiosk change." : nothing}
        </p>
        <p class="setting-status ${status.look}" role="status">${status.text}</p>`;
    },
  };
}
