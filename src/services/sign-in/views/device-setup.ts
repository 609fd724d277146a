/*
 * Lets somebody bind this browser to a device of the restaurant, either one from the list or one
 * created with the form below it. The state lives in the closure of the view: the loaded devices,
 * the draft of a new one, and what is under way. Handlers change it and then call `redraw`. Both
 * ways first ask about unsent work where the move would strand it, then bind the device, and then
 * call `bound` or go to the page that the device belongs on.
 */
import { html, nothing } from "lit-html";
import { currentTime } from "../../../base/clock";
import { messageOf, textOf, wordOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { badge } from "../../../ui/content/badge";
import { list } from "../../../ui/content/list";
import { gate } from "../../../ui/content/page";
import type { Rows } from "../../../ui/content/rows";
import { button } from "../../../ui/controls/button";
import { form, selectField, textField } from "../../../ui/controls/field";
import { askConfirm } from "../../../ui/overlays/dialog";
import { showToast } from "../../../ui/overlays/toast";
import { wasDevice } from "../../devices/binding";
import { isDeviceAtWork } from "../../devices/heartbeat";
import { findMissingPages, NOT_INSTALLED } from "../../devices/pages";
import { getPanelDeviceId } from "../../devices/panel-id";
import type { DeviceRecord } from "../../devices/registry";
import {
  deviceTypeInList,
  formatDeviceTypeLabel,
  getDeviceNameSuggestion,
  isAdminNamedDeviceType,
} from "../../devices/rules/device-types";
import {
  getPageLockedDeviceType,
  isPanelSetupPagePath,
  pageOfOtherDevice,
} from "../../devices/rules/page-types";
import { createDeviceForSetup, listDevicesForSetup, selectDeviceForSetup } from "../../devices/setup";
import { getAllowedBranches, isStoredBranch } from "../../identity/context";
import { mayLeaveUnsentWork } from "../unsent-work";
import { type Exits, exitsInCorners } from "./exits";
import type { GateView } from "./gate";

/**
 * Offered only where the page does not fix the type itself.
 */
const TYPES = ["register", "kitchen", "customer", "public"];

/**
 * Takes the place of an error while a creation is still running after five seconds.
 */
const LATE = "The cloud does not answer. The device is created as soon as the connection is back.";

const SAME_DEVICE = {
  title: "This device is in use",
  message:
    "If another computer still works as this device, create a new one here. If you use this device all the same, that computer prints only tickets that have waited for a minute.",
  confirmLabel: "Use it here",
  dangerous: true,
};

const movedFrom = (address: string) => ({
  title: "This device had another address",
  message: `It was last opened at ${address}, and its browser keeps there what it had not sent. If orders or payments are missing, give the restaurant's computer that address once more, and open it on this device.`,
  confirmLabel: "Use it here",
});

const PRINT_PROFILES = [
  { value: "panel", label: "Print Profile: Corvanta Desktop" },
  { value: "kitchen", label: "Print Profile: Kitchen" },
  { value: "kiosk1", label: "Print Profile: Kiosk 1" },
  { value: "kiosk2", label: "Print Profile: Kiosk 2" },
  { value: "kiosk3", label: "Print Profile: Kiosk 3" },
];

/** Binds this installation to a device of the branch, or to a new one. `bound` hears that it is one now. */
export function deviceSetupView(on: Exits & { bound: () => Promise<void> }, redraw: () => void): GateView {
  const isPanel = isPanelSetupPagePath();
  const lockedType = getPageLockedDeviceType();
  const isKitchen = lockedType === "kitchen";
  const branches = getAllowedBranches();
  // The draft behind the form. Fields write into it directly, and it outlives a failed attempt, so
  // that nothing has to be typed again.
  const entry = {
    type: lockedType ?? "",
    name: getDeviceNameSuggestion(lockedType),
    branchCode: branches[0] ?? "",
    printSinkDeviceId: "",
    printProfileId: "panel",
  };
  let devices: Rows<DeviceRecord> = { state: "loading" };
  // Empty until the list has come, so no device counts as missing before that.
  let missing: ReadonlySet<string | undefined> = new Set();
  let choosing: DeviceRecord | undefined;
  let creating = false;
  let isLate = false;
  let error = "";

  // Also the retry of a failed list, which is why it goes back to "loading" first.
  const load = async () => {
    devices = { state: "loading" };
    redraw();
    try {
      const rows = await listDevicesForSetup();
      // A type without a page of its own answers undefined, and flatMap drops the empty list put
      // in its place.
      const pages = rows.flatMap(({ type }) => pageOfOtherDevice(type) ?? []);
      missing = await findMissingPages(pages);
      devices = { state: "loaded", rows };
      // Has to follow the line that sets `devices`, since a name counts as taken only in a loaded
      // list. A name that somebody has typed meanwhile differs from the suggestion and stays.
      if (entry.name === getDeviceNameSuggestion(entry.type)) entry.name = freeName(entry.name);
    } catch (failure) {
      console.error("[AUTH] Error loading devices:", failure);
      devices = { state: "failed", message: "Error loading devices.", retry: load };
    }
    redraw();
  };

  // Names are compared within the chosen branch only, so two branches may each have an "admin".
  // While the list is loading or has failed, no name counts as taken.
  const isNameTaken = (name: string) =>
    devices.state === "loaded" &&
    devices.rows.some((one) => one.branchCode === entry.branchCode && wordOf(one.name) === wordOf(name));

  /** "admin", or "admin 2" beside one that is called so. */
  const freeName = (name: string) => {
    let free = name;
    // With "admin" and "admin 2" in the branch, the loop tries both and ends at "admin 3". An
    // empty name is left empty, or it would become a bare number.
    for (let count = 2; name !== "" && isNameTaken(free); count += 1) free = `${name} ${count}`;
    return free;
  };

  const isMissing = ({ type }: DeviceRecord) => missing.has(pageOfOtherDevice(type));

  // Asks at most one question about the device itself, then the one about unsent work, and binds
  // only after both. A "no" to either leaves this browser as it was.
  const choose = async (device: DeviceRecord) => {
    if (isMissing(device)) showToast(NOT_INSTALLED);
    if (choosing || isMissing(device)) return;
    // A device without a recorded address counts as one of this address, so nothing is asked about
    // a move.
    const address = textOf(device.runtimeOrigin) || location.origin;
    const moved = address === location.origin ? undefined : movedFrom(address);
    // one that is at work sends by itself what it has
    const question = worksElsewhere(device) ? SAME_DEVICE : moved;
    if (question && !(await askConfirm(question))) return;
    // From here until the end, further taps on the list do nothing, and the row says "Loading...".
    choosing = device;
    error = "";
    redraw();
    try {
      const page = pageOfOtherDevice(device.type);
      if (await mayGoTo(device.branchCode, page)) {
        await selectDeviceForSetup(device);
        // "Back" leads to no screen of the staff
        if (page) location.replace(page);
        else await on.bound();
      }
    } catch (failure) {
      console.error("[AUTH] Error selecting device:", failure);
      error = "Error selecting device. Please try again.";
    }
    // Runs after a refusal or an error as well, since the list would stay locked otherwise.
    choosing = undefined;
    redraw();
  };

  const create = async () => {
    if (creating) return;
    creating = true;
    error = "";
    redraw();
    let timer: ReturnType<typeof setTimeout> | undefined;
    try {
      if (await mayGoTo(entry.branchCode)) {
        // Started after the question about unsent work, so the time somebody takes to answer is
        // not counted. It only changes the text: the creation goes on, and the button stays busy.
        timer = setTimeout(() => {
          isLate = true;
          redraw();
        }, 5 * SECOND);
        await createDeviceForSetup({ ...entry, name: entry.name.trim() });
        await on.bound();
      }
    } catch (failure) {
      console.error("[AUTH] Error creating device:", failure);
      error = messageOf(failure) || "Error creating device";
    }
    // Without this, a creation that fails early would still be called late afterwards. If the
    // question was answered with "no", there is no timer, and clearing undefined does nothing.
    clearTimeout(timer);
    isLate = creating = false;
    redraw();
  };

  const chooseType = (type: string) => {
    entry.type = type;
    // Only a blank name is filled in. One that is there already, typed or suggested, survives a
    // change of the type.
    entry.name = entry.name.trim() || freeName(getDeviceNameSuggestion(type));
    redraw();
  };

  const existing = () =>
    list({
      label: "Devices",
      content: devices,
      emptyText: emptyText(isPanel, lockedType),
      // The branch is part of the key, so equal ids in two branches remain two rows.
      key: ({ branchCode, id }) => `${branchCode}/${id}`,
      row: (device) => {
        const name = textOf(device.name) || (isAdminNamedDeviceType(device.type) ? "admin" : "");
        const detail = `${deviceTypeInList(device.type)} • ${device.branchCode}`;
        // The first that applies wins: being chosen, then not installed, then in use. A device
        // that cannot be opened here is therefore not also shown as in use.
        const end =
          device === choosing
            ? "Loading..."
            : isMissing(device)
              ? badge("off", "Not installed here")
              : worksElsewhere(device)
                ? badge("info", "In use")
                : "";
        // A device without a name has its type and branch as the title, so that no row is blank.
        return name === "" ? { title: detail, end } : { title: name, detail, end };
      },
      onTap: choose,
    });

  const newDevice = () => html`
    ${
      lockedType
        ? nothing
        : selectField({
            label: "Device type",
            name: "setup-device-type",
            value: entry.type,
            options: [
              { value: "", label: "Select device type..." },
              ...TYPES.map((value) => ({ value, label: formatDeviceTypeLabel(value) })),
            ],
            onInput: chooseType,
          })
    }
    ${textField({
      label: "Device name",
      name: "setup-device-name",
      value: entry.name,
      placeholder: "Device name (e.g., Front Counter)",
      hint: "Lists of counters and printers show it.",
      error: isNameTaken(entry.name) ? "Another device has this name." : "",
      onInput(name) {
        entry.name = name;
        redraw();
      },
    })}
    ${selectField({
      label: "Branch",
      name: "setup-device-branch",
      value: entry.branchCode,
      disabled: branches.length < 2,
      options: [
        { value: "", label: "Select branch..." },
        ...branches.map((code) => ({ value: code, label: code })),
      ],
      onInput: (branchCode) => Object.assign(entry, { branchCode }),
    })}
    ${textField({
      label: "Print Sink Device ID (optional)",
      name: "setup-print-sink-device-id",
      value: entry.printSinkDeviceId,
      hint: "A counter prints by itself: leave this empty.",
      onInput: (printSinkDeviceId) => Object.assign(entry, { printSinkDeviceId }),
    })}
    ${selectField({
      label: "Print profile",
      name: "setup-print-profile-id",
      value: entry.printProfileId,
      hint: "Printers are chosen later, in Settings.",
      options: PRINT_PROFILES,
      onInput: (printProfileId) => Object.assign(entry, { printProfileId }),
    })}
    <div class="device-setup-create">
      ${button({
        label: creating ? "Creating..." : isKitchen ? "+ Create Device" : "Create Device",
        look: "main",
        large: true,
        busy: creating,
      })}
    </div>`;

  return {
    content: () =>
      gate({
        wide: true,
        title: "📱 Device Setup",
        subtitle: "Choose existing device or create new device",
        content: html`<div class="device-setup">
          ${exitsInCorners(on)}
          <h2>${isKitchen ? "Kitchen Devices" : isPanel ? "Panel Devices" : "Existing Devices"}</h2>
          <div class="device-setup-list">${existing()}</div>
          <h2>${isKitchen ? "+ Create Kitchen Device" : "Create New Device"}</h2>
          ${lockedType ? html`<p>Device: ${isPanel ? "Zuriz Ivere" : formatDeviceTypeLabel(lockedType)}</p>` : nothing}
          ${form(create, newDevice())}
          <p class="gate-error ${isLate ? "gate-waiting" : ""}" role="alert">${isLate ? LATE : error}</p>
        </div>`,
      }),
    opened() {
      // Begins here and not while the view is being made, because `redraw` needs a gate that
      // already holds the view. Nobody waits for it: it catches its own failures and shows them in
      // the list.
      load();
      return () => {};
    },
  };
}

/** As far as the cloud knows: its browser's data may have been deleted a minute ago. */
function worksElsewhere(device: DeviceRecord): boolean {
  // one that this browser has made, and not taken yet, is its own, too
  const isOwn = wasDevice(device.id) || device.chosenBy === getPanelDeviceId();
  // Both have to hold: a recent sign of work, and no sign that this browser is the one behind it.
  return isDeviceAtWork(device, currentTime()) && !isOwn;
}

/** In another branch, or on the page of another kind of device, it could not send what it has taken here. */
async function mayGoTo(branch: string, page?: string): Promise<boolean> {
  // Staying in the stored branch on this page asks nothing. Any other move does, though the answer
  // is yes at once if nothing is unsent.
  return (!page && isStoredBranch(branch)) || mayLeaveUnsentWork("Set up");
}

/**
 * The panel is looked at first, since its page may fix a type as well and would get the general
 * text.
 */
function emptyText(isPanel: boolean, lockedType: string | undefined): string {
  if (isPanel) return "No Panel devices found. Create one below.";
  if (lockedType) return `No ${formatDeviceTypeLabel(lockedType)} devices found. Create one below.`;
  return "No active devices found. Create a new device below.";
}
