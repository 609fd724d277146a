import { html, type TemplateResult } from "lit-html";
import { isWebAddress, messageOf } from "../../../../base/text";
import { saveKioskMenu } from "../../../../services/channels/kiosks";
import {
  hasKioskHours,
  readKioskMenu,
  readTipEntry,
  starterPhotoOf,
} from "../../../../services/channels/rules/kiosk-menu";
import { WEEK_DAYS, type WeeklySchedule } from "../../../../services/channels/rules/opening-hours";
import { saveBranchSettings } from "../../../../services/cloud/branch-settings";
import { rowsNote } from "../../../../ui/content/rows";
import { button } from "../../../../ui/controls/button";
import { selectField, textField } from "../../../../ui/controls/field";
import { changedFields, createForm } from "../form";
import { kioskLogs } from "../logs/logs";
import { menuOnScreen } from "../menu-on-screen";
import { openingHours, refuseHalfTimes } from "../opening-hours";
import type { OpenSection } from "../section";
import { cardViewOptions, noMenuYet, stillShown, viewChoice } from "../view-options";
import { paymentType } from "./payment-type";
import { storeStarterPhoto } from "./photo";
import "./kiosks.css";

interface Values extends WeeklySchedule {
  tips: string;
  photo: string;
}

/** What guests get who order by themselves: the menu, when, and how they pay. */
export const kiosksSection: OpenSection = (settings) => {
  const { branch, stored, views, redraw } = settings;
  const form = createForm<Values>(redraw);
  const logs = kioskLogs(settings);
  const devices = paymentType(settings, logs);
  const menu = menuOnScreen(branch, {
    isInUse: form.isTyped,
    forget: form.forget,
    hearNews() {
      showPicked();
      redraw();
    },
  });
  const choice = viewChoice(branch, "kioskViewId", redraw);
  /** Chosen here, and not on the kiosks yet: a menu that never had hours there waits for them. */
  let picked: string | undefined;
  let isUploading = false;
  let photoStatus = { text: "", look: "" };

  const sayPhoto = (text: string, look = "") => {
    photoStatus = { text, look };
    redraw();
  };

  const chooseView = (chosen: string) => {
    picked = chosen;
    form.forget();
    form.say("");
  };

  const menuOf = (known: Record<string, unknown>) => choice.current(views(), known, "main");

  /** With hours it is on the kiosks at once. */
  const showPicked = () => {
    const chosen = picked;
    const isShown = chosen === menu.place().viewId;
    // a save that gives it its first hours chooses it, too
    if (chosen === undefined || !isShown || form.isSaving() || chosen === menuOf(stored() ?? {})) return;
    const view = menu.view();
    if (!view || !hasKioskHours(view)) return;
    void form.choose({
      name: "The kiosks' new menu and its settings",
      done: "✅ Kiosk view saved.",
      saved: "Guests at the kiosks have this menu now.",
      write() {
        picked = undefined;
        return choice.pick(chosen);
      },
    });
  };

  const upload = async (event: Event) => {
    const input = event.target as HTMLInputElement;
    const [photo] = input.files ?? [];
    if (!photo || isUploading) return;
    isUploading = true;
    sayPhoto("Uploading kiosk starter photo...");
    try {
      form.type({ photo: await storeStarterPhoto(branch, photo) });
      sayPhoto('Uploaded. Click "Save Kiosk Settings" to apply.', "setting-done");
    } catch (error) {
      sayPhoto(messageOf(error) || "Upload failed.", "setting-failed");
    }
    isUploading = false;
    // so that the same one can be chosen again
    input.value = "";
    redraw();
  };

  const valuesOf = (known: Record<string, unknown>, view: Record<string, unknown>): Values => {
    const { hours, tips = [] } = readKioskMenu(view);
    return form.values({ ...hours, tips: tips.join(", "), photo: starterPhotoOf(known) });
  };

  const save = () => {
    let saved = "";
    void form.save({
      name: "The kiosk settings",
      done: "✅ Kiosk settings saved.",
      saved: () => saved,
      async write() {
        const [known, before] = [stored()!, menu.view()!];
        const values = valuesOf(known, before);
        const tips = readTipEntry(values.tips);
        const photo = values.photo.trim();
        refuseHalfTimes("kioskWeeklyScheduleRows");
        if (!tips) {
          throw new Error('Tip options are numbers with commas between them, such as "0, 10, 15, 20".');
        }
        if (photo !== "" && !isWebAddress(photo)) {
          throw new Error("Kiosk starter photo must be a valid http(s) URL.");
        }
        const { tips: tipsBefore = [] } = readKioskMenu(before);
        saved =
          tips.length === 0 && tipsBefore.length > 0
            ? `Saved, but guests still choose from these tips: ${tipsBefore.join(", ")}. For no tip, enter 0.`
            : "Saved to branch settings.";
        photoStatus = { text: "", look: "" };
        const wanted = {
          kioskViewId: picked ?? menuOf(known),
          kioskWithoutPayment: false,
          kioskStarterPhotoUrl: photo,
          kioskSplashImageUrl: photo,
          ...(tips.length > 0 && { kioskTipPercents: tips }),
        };
        const hours = Object.fromEntries(WEEK_DAYS.map((day) => [day, values[day]])) as WeeklySchedule;
        // the hours first: without the cloud they stay as they are, and then nothing else is to change either
        await saveKioskMenu(menu.place(), before, { hours, tips: tips.length > 0 ? tips : undefined });
        await saveBranchSettings(branch, changedFields(known, wanted));
      },
    });
  };

  const photoFields = ({ photo }: Values) => html`<div class="kiosk-photo">
      ${textField({
        label: "Kiosk Starter Photo",
        name: "kioskStarterPhotoInput",
        placeholder: "https://… or upload a photo",
        value: photo,
        onInput: (text) => {
          photoStatus = { text: "", look: "" };
          form.type({ photo: text });
        },
      })}
      ${button({
        id: "kioskStarterPhotoUploadBtn",
        label: "Upload photo",
        busy: isUploading,
        onTap: () => document.getElementById("kioskStarterPhotoFileInput")!.click(),
      })}
      <input id="kioskStarterPhotoFileInput" type="file" accept="image/*" hidden @change=${upload} />
      ${
        isWebAddress(photo.trim())
          ? html`<img src=${photo.trim()} alt="Kiosk starter photo" />`
          : html`<p class="kiosk-no-photo">No photo yet</p>`
      }
    </div>
    <p class="setting-note">Shown on Tap to Start screen for this branch.</p>
    <p id="kioskStarterPhotoStatus" class="setting-status ${photoStatus.look}" role="status">${photoStatus.text}</p>`;

  const columns = (known: Record<string, unknown>): TemplateResult => {
    const none = noMenuYet(branch, views());
    if (none) return none;
    const current = menuOf(known);
    if (current === picked) picked = undefined;
    const chosen = picked ?? current;
    menu.show(chosen);
    const view = menu.view();
    const { viewId } = menu.place();
    const options = cardViewOptions(views(), viewId);
    const picker = selectField({
      label: "View:",
      name: "kioskViewSelect",
      value: viewId,
      options,
      hint: "The kiosks' menu. Another one holds as soon as it is saved.",
      ...(view && picked !== undefined ? { error: NOT_YET } : stillShown(options, viewId, chosen)),
      onInput: chooseView,
    });
    if (!view) return html`<div>${picker}${menu.note()}</div><div></div>`;
    const values = valuesOf(known, view);
    return html`<div>
        ${picker}
        <h3>Weekly schedule</h3>
        <div id="kioskWeeklyScheduleRows">
          ${openingHours(values, (day, typed) => form.type({ [day]: { ...form.values(values)[day], ...typed } }))}
        </div>
        <p class="setting-note">Set each day for kiosk orders. Turn on Closed to stop kiosk orders for that day.</p>
      </div>
      <div>
        ${textField({
          label: "Tip Options (%)",
          name: "kioskTipPercentsInput",
          placeholder: "0, 10, 15, 20",
          hint: "Comma-separated percentages shown to the customer (0 = No Tip). Example: 0, 10, 15, 20",
          value: values.tips,
          onInput: (text) => form.type({ tips: text }),
        })}
        ${photoFields(values)}
        ${form.actions({
          id: "saveKioskSettingsBtn",
          label: "Save Kiosk Settings",
          look: "main",
          large: true,
          onTap: save,
        })}
      </div>`;
  };

  const menuColumns = () => {
    const known = stored();
    return known ? columns(known) : html`<div>${rowsNote({ state: "loading" }, "")}</div><div></div>`;
  };

  return {
    content:
      () => html`<div class="setting-body setting-columns kiosks ${logs.isWide() ? "is-wide-log" : ""}">
      ${menuColumns()}
      <div class="kiosk-devices">${devices.content!()}${logs.content()}</div>
    </div>`,
    end() {
      menu.end();
      devices.end?.();
      logs.end();
    },
  };
};

const NOT_YET = "The kiosks do not have this menu yet. Set its hours and save.";
