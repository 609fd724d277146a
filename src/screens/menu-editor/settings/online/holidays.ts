/*
 * Edits the days with special hours and sends them to three places: online ordering and kiosks
 * read them from the branch settings, Uber gets them through a call. A save writes the settings
 * first and then queues the call, which reads the dates back from there, so Uber gets what other
 * devices saved as well. Typed values stay in the form on top of the stored ones, and before keeps
 * the dates they started from. The upload of the menu to Uber stands beside this with a state of
 * its own that outlasts the section.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { currentTime } from "../../../../base/clock";
import { readNumber } from "../../../../base/money";
import { messageOf, textOf } from "../../../../base/text";
import { dateText } from "../../../../base/time";
import { callChannel, getFirebaseCallableErrorMessage } from "../../../../services/channels/functions";
import {
  changedDates,
  type Holiday,
  lacksHolidays,
  listHolidays,
  NEW_HOLIDAY,
  readHolidayHours,
  readHolidayRows,
} from "../../../../services/channels/rules/holidays";
import type { Unsaid } from "../../../../services/channels/rules/uber/from-cards";
import type { HolidayHours } from "../../../../services/channels/rules/uber/types";
import {
  askBranchSettings,
  changeBranchSettings,
  entries,
  saveBranchSettings,
} from "../../../../services/cloud/branch-settings";
import { rowsNote } from "../../../../ui/content/rows";
import { button } from "../../../../ui/controls/button";
import { checkBox } from "../../../../ui/controls/choices";
import { selectField, textField } from "../../../../ui/controls/field";
import { showToast } from "../../../../ui/overlays/toast";
import { askAdminPin } from "../../admin/pin";
import { createForm, tellEnd } from "../form";
import type { OpenSection } from "../section";
import { allViewOptions, viewChoice } from "../view-options";
import { getUpload, say, showUpload, uploadToUber } from "./uber-upload";
import "./online.css";

/**
 * What the form holds. The rows are not empty: NEW_HOLIDAY stands there when no date is listed.
 */
interface Values {
  storeId: string;
  rows: readonly Holiday[];
}

/** Where each channel reads the dates. */
const LISTS = ["uberHolidayHours", "onlineOrderHolidayHours", "kioskHolidayHours"];

/** The days on which other hours hold, wherever guests order by themselves; and the menu that they have at Uber. */
export const holidaySection: OpenSection = ({ branch, stored, views, redraw }) => {
  const form = createForm<Values>(redraw);
  /** The dates from which the rows were made. What differs was typed here; all others may change elsewhere meanwhile. */
  let before: HolidayHours = {};
  /** Whoever has removed the last date means that. It can take another save until Uber has heard of it. */
  let isEmptied = false;
  // Covers the time while the PIN is asked for, when the upload itself is not running yet; without
  // it a second tap would open another question.
  let isAsking = false;
  const choice = viewChoice(branch, "uberMenuViewId", redraw);
  showUpload(redraw);

  // Store ID and view are those of the moment of the tap; what is typed while the PIN is asked for
  // does not reach this upload.
  const upload = async (storeId: string, viewId: string) => {
    if (getUpload().isRunning || isAsking) return;
    isAsking = true;
    const approval = await askAdminPin({
      action: "uploadUberMenu",
      reason: "Upload Menu to Uber",
      texts: { title: "Upload Menu to Uber", message: "Enter the PIN of somebody who may change the menu." },
      refused: "❌ This PIN is not authorized.",
    });
    isAsking = false;
    if (!approval) return;
    if (storeId === "") {
      say("Uber Store ID is required.", "setting-failed");
      showToast("❌ Failed to upload Uber menu: Uber Store ID is required.", "error", { place: "top" });
      return;
    }
    await uploadToUber({ branch, viewId, storeId });
  };

  // Writes only what was changed here, laid over the dates that the settings hold by then. If the
  // stored dates were A and B and somebody adds C here while another device adds D, the difference
  // is C alone and D stays.
  const saveDates = async (rows: readonly Holiday[], storeId: string) => {
    // Compared by identity: a blank row that was edited is a copy and no longer counts as none.
    const hasNone = rows[0] === NEW_HOLIDAY && rows.length === 1;
    // An empty form alone does not clear anything. Dates must have been there before, Uber must
    // still lack the change, or an earlier save must have emptied the list already.
    isEmptied = hasNone && (isEmptied || Object.keys(before).length > 0 || lacksHolidays(stored()!));
    const today = dateText(currentTime());
    // Done before anything is changed: if the rows cannot be read and this throws, before still
    // holds the old dates.
    const hours = isEmptied ? {} : readHolidayRows(rows, { stored: before, today });
    const old = before;
    const changed = changedDates(old, hours);
    // Set ahead of the answer, so that another save in the meantime compares with these dates and
    // not with the older ones.
    before = hours;
    // dates that waited for the connection would undo those of another device
    await changeBranchSettings(branch, (known) => {
      // Worked out inside the callback because it needs the settings as they are at the time of
      // writing, not those that were last drawn.
      const wanted = { ...readHolidayHours(known), ...changed };
      // Each list is compared with its own stored dates, so one that has fallen behind the others
      // gets what it lacks too.
      const lists = LISTS.map((name) => [name, entries(changedDates(known[name], wanted))]);
      // An empty Store ID is left out of the write, and the stored one stays.
      return { ...Object.fromEntries(lists), ...(storeId !== "" && { uberStoreId: storeId }) };
    }).catch((error) => {
      // Back to the old dates, or the next try would find no difference and write nothing.
      before = old;
      throw error;
    });
  };

  const save = () => {
    // Filled in by write and read through functions, since the texts depend on how far the save
    // gets.
    let [done, saved] = ["", ""];
    void form.save({
      name: "The holiday hours",
      done: () => done,
      saved: () => saved,
      failed: "❌ Failed to save Uber holiday hours: ",
      async write(another) {
        // Read when the writing starts, so it takes what is typed by then. The stored settings are
        // there, since the button is drawn only once they are.
        const values = valuesOf(stored()!);
        const storeId = values.storeId.trim();
        await saveDates(values.rows, storeId);
        if (storeId === "") {
          saved = "Saved for Online Order and Kiosk. Uber sync skipped because Store ID is empty.";
          done =
            "✅ Holiday hours saved for Online Order and Kiosk.\nUber sync skipped because Store ID is empty.";
          return;
        }
        form.say(
          "Saving holiday hours and syncing to Uber... Online ordering and kiosks have these dates already.",
        );
        // The settings are already written here, so the error has to say that only Uber is in
        // doubt.
        const sent = sendDates(branch, storeId).catch((error) => {
          const reason = getFirebaseCallableErrorMessage(error, "Uber did not take the dates.");
          throw new Error(
            `Online ordering and kiosks have these dates, Uber has not confirmed them: ${reason}`,
          );
        });
        // a date that is corrected meanwhile holds for our own guests at once
        const answer = await Promise.race([sent, another]);
        // Another save has come first and will send the dates itself. The call that is under way
        // goes on in the queue, but its outcome is no longer noted here.
        if (!answer) return;
        // Null instead of undefined, since the value is also written to the settings. A status of
        // 200 adds " (status 200)" to the texts, and null adds nothing.
        const status = readNumber(answer.status) ?? null;
        const label = status === null ? "" : ` (status ${status})`;
        saved = `Saved for Online Order/Kiosk and synced to Uber${label}.`;
        done = `✅ Holiday hours saved for Online Order/Kiosk and synced to Uber${label}.`;
        // A failure here only adds a line to the message: Uber has the dates by now, and calling
        // the save failed would be wrong.
        await saveBranchSettings(branch, {
          uberHolidayHoursLastSyncedAt: Date.now(),
          uberHolidayHoursLastStatus: status,
          uberHolidayHoursLastRequestId: textOf(answer.requestId) || null,
          uberHolidayHoursLastSent: { storeId, holidayHours: answer.holidayHours },
        }).catch((error) => {
          done += `\nOnly the note of it is missing: ${messageOf(error)}`;
        });
      },
    });
  };

  const uberMenu = (known: Record<string, unknown>, values: Values): TemplateResult => {
    const chosen = choice.current(views(), known, known.onlineOrderViewId);
    const options = allViewOptions(views(), chosen);
    const { isRunning, text, look, unsaid } = getUpload();
    // Counts the views with "[m2]" in their label, in capitals or not, for the line that stands
    // there while the upload has nothing to say.
    const quick = options.filter(({ label }) => /\[m2\]/i.test(label)).length;
    const syncedAt = readNumber(known.uberMenuLastSyncedAt) ?? 0;
    const synced = syncedAt > 0 ? ` Last menu sync: ${new Date(syncedAt).toLocaleString()}.` : "";
    // The choice is saved even while an upload runs; only the status line is left to that upload.
    const chooseView = (viewId: string) => {
      // the menu that is on its way stays the one that was chosen then
      if (!isRunning) say(`Selected view: ${viewId}`);
      void tellEnd(choice.pick(viewId), say, () => getUpload().text);
    };
    return html`<div>
      ${textField({
        label: "Uber Store ID:",
        name: "uberHolidayStoreIdInput",
        placeholder: "Uber store_id",
        value: values.storeId,
        onInput: (storeId) => form.type({ storeId }),
      })}
      ${selectField({
        label: "Uber View ID:",
        name: "uberMenuViewSelect",
        value: chosen,
        options,
        hint: "The selected view menu is converted to Uber format and synced with Upload Menu.",
        onInput: chooseView,
      })}
      <h3>Menu Sync</h3>
      <p class="setting-note">Upload the full menu from this POS view to Uber. Admin PIN required.</p>
      ${button({
        id: "uploadUberMenuBtn",
        label: "Upload Menu to Uber",
        busy: isRunning,
        onTap: () => void upload(values.storeId.trim(), chosen),
      })}
      <p id="uberMenuStatus" class="setting-status ${look}" role="status">
        ${text || `Loaded ${options.length} views (M2: ${quick}).${synced}`}
      </p>
      ${isRunning ? html`<p class="setting-note">This goes on when Settings are closed.</p>` : nothing}
      ${unsaid.length > 0 ? unsaidList(unsaid) : nothing}
    </div>`;
  };

  // Draws from the rows it was given but edits the latest typed ones, through typed.
  const dates = (known: Record<string, unknown>, values: Values): TemplateResult => {
    const { rows } = values;
    const syncedAt = readNumber(known.uberHolidayHoursLastSyncedAt) ?? 0;
    const synced = syncedAt > 0 ? `Loaded. Last sync: ${new Date(syncedAt).toLocaleString()}.` : "";
    /** On a slow machine somebody is in the next field before this one is drawn. */
    const typed = () => form.values(values).rows;
    // Puts a copy in place of the one row and keeps the others as they are. The copy is also what
    // tells an edited blank row from an untouched one.
    const change = (at: number, patch: Partial<Holiday>) =>
      form.type({ rows: typed().map((row, index) => (index === at ? { ...row, ...patch } : row)) });
    // The last row gives way to NEW_HOLIDAY itself and not to a copy, because saveDates recognises
    // an emptied list by that object.
    const remove = (at: number) => {
      const left = typed().filter((_, index) => index !== at);
      form.type({ rows: left.length > 0 ? left : [NEW_HOLIDAY] });
    };
    // A closed day shows 00:00 in both disabled time fields, but its row keeps the times it had,
    // so they come back when Closed is unticked. live compares with what the input really holds,
    // so the field is also corrected when the value drawn last was the same.
    const cell = (at: number, field: "date" | "start" | "end", label: string) => {
      const isClosed = field !== "date" && rows[at]!.closed;
      return html`<div class="ui-input">
        <input
          type=${field === "date" ? "date" : "time"}
          aria-label="Holiday ${at + 1}: ${label}"
          ?disabled=${isClosed}
          .value=${live(isClosed ? "00:00" : rows[at]![field])}
          @input=${(event: Event) => change(at, { [field]: (event.target as HTMLInputElement).value })}
        />
      </div>`;
    };
    return html`<div>
      <h3>Holiday dates</h3>
      <p class="setting-note">Use Closed for a full-day closure (00:00-00:00). One row = one date.</p>
      <div id="uberHolidayHoursRows" class="holiday-rows">
        ${rows.map(
          ({ closed }, at) => html`<div class="uber-holiday-row ${closed ? "is-closed" : ""}">
            ${cell(at, "date", "date")}${cell(at, "start", "from")}${cell(at, "end", "until")}
            ${checkBox({ label: "Closed", checked: closed, onChange: (isClosed) => change(at, { closed: isClosed }) })}
            ${button({ label: "Remove", look: "quiet", onTap: () => remove(at) })}
          </div>`,
        )}
      </div>
      ${button({
        id: "addUberHolidayHoursRowBtn",
        label: "+ Add Holiday Date",
        look: "soft",
        onTap: () => form.type({ rows: [...typed(), NEW_HOLIDAY] }),
      })}
      ${form.actions({
        id: "saveUberHolidayHoursBtn",
        statusId: "uberHolidayHoursStatus",
        label: "Save Holiday Hours",
        look: "main",
        large: true,
        idle: lacksHolidays(known) ? NOT_AT_UBER : synced,
        onTap: save,
      })}
    </div>`;
  };

  // Lays what was typed over the stored settings. Getting the same rows array back means that no
  // row was typed, and then before may follow the stored dates. Once something is typed it stays
  // put, or dates that arrive from another device would look as if they had been removed here.
  const valuesOf = (known: Record<string, unknown>): Values => {
    const hours = readHolidayHours(known);
    const listed = listHolidays(hours);
    const rows = listed.length > 0 ? listed : [NEW_HOLIDAY];
    const values = form.values({ storeId: textOf(known.uberStoreId), rows });
    if (values.rows === rows) before = hours;
    return values;
  };

  return {
    content: () => {
      const known = stored();
      if (!known) return html`<div class="setting-body">${rowsNote({ state: "loading" }, "")}</div>`;
      const values = valuesOf(known);
      return html`<div class="setting-body setting-columns holidays">${dates(known, values)}${uberMenu(known, values)}</div>`;
    },
    // Only the drawing is taken away; an upload that is running goes on.
    end: () => showUpload(() => {}),
  };
};

const NOT_AT_UBER = html`<span class="setting-failed">Uber does not have these dates yet: save them once more.</span>`;

/**
 * The end of the queue. It belongs to the module, so calls keep their order even when the section
 * is closed and opened again.
 */
let sending: Promise<unknown> = Promise.resolve();

/** With the dates that others have saved. One after the other: an older list that came late would bring its dates back. */
function sendDates(branch: string, storeId: string) {
  // Reads the settings when its turn comes and not when it is queued, so a call that has waited
  // carries the newest dates. They are returned with the answer for the note of what was sent.
  const send = async () => {
    const holidayHours = readHolidayHours(await askBranchSettings(branch));
    const answer = await callChannel("uberUpdateHolidayHours", { branchCode: branch, storeId, holidayHours });
    return { ...answer, holidayHours };
  };
  // Given for both outcomes, so a call that failed does not block those behind it.
  const answer = sending.then(send, send);
  sending = answer;
  return answer;
}

/** "Kids' box: a page behind NEXT" */
function unsaidList(unsaid: readonly Unsaid[]): TemplateResult {
  // A dish that lacks several things has several entries but counts once: three entries for two
  // dishes give "2 dishes are" above a list of three lines.
  const dishes = new Set(unsaid.map(({ dish }) => dish)).size;
  return html`<details class="uber-unsaid">
    <summary>${dishes} ${dishes === 1 ? "dish is" : "dishes are"} simpler at Uber than at the till</summary>
    <ul>${unsaid.map(({ dish, what }) => html`<li><b>${dish}</b>, without ${what}</li>`)}</ul>
  </details>`;
}
