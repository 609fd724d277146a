/*
 * Edits which kitchen printers a counter prints and tells where tickets would be missing. `load`
 * reads the devices, sets off the reading of the counters and lets `show` build the drafts of the
 * picked device from its stored bindings and the known printers. Input goes through `change`, and
 * `save` sends all drafts together. Only `picked` outlives the page; the rest of the state belongs
 * to one call of `createDevicePrinters`. Answers may come late, so they are held against the
 * device and the drafts of that moment.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { currentTime } from "../../../../base/clock";
import { messageOf, textOf } from "../../../../base/text";
import { SECOND } from "../../../../base/time";
import { awaitAnswer, failureText, UnsentWrite } from "../../../../services/cloud/branch";
import { getStoredDeviceId } from "../../../../services/devices/binding";
import { deviceChanges } from "../../../../services/devices/preferences";
import { type DeviceRecord, getBranchDevicesForPicker } from "../../../../services/devices/registry";
import {
  getDevicePickerLabel,
  isPanelPrintSinkDevice,
} from "../../../../services/devices/rules/device-types";
import { getRestaurantContext } from "../../../../services/identity/context";
import { loadBindings, saveBindings } from "../../../../services/kitchen-print/bindings";
import { readOtherCounters, screenGap, withOwnPrinters } from "../../../../services/kitchen-print/counters";
import { findNamedGroups } from "../../../../services/kitchen-print/groups";
import {
  getPanelPrintViaKitchenCloudPatch,
  getPanelPrintViaKitchenSettings,
  type PanelPrintViaKitchenSettings,
  setPanelPrintViaKitchenSettings,
} from "../../../../services/kitchen-print/jobs/via-kitchen";
import { printTestTicket } from "../../../../services/kitchen-print/print";
import { areKitchenPrintersKnown, getKitchenPrinters } from "../../../../services/kitchen-print/printers";
import {
  mergePrinter,
  type PanelPrintV2Binding,
  sanitizeBinding,
} from "../../../../services/kitchen-print/rules/bindings";
import { GROUP_ALL_ID, type KitchenPrintV2Printer } from "../../../../services/kitchen-print/rules/printers";
import {
  type Counter,
  gapsIn,
  isOutdated,
  whoPrints,
} from "../../../../services/kitchen-print/rules/who-prints";
import { createStatus } from "../../../../services/printing/views/status";
import { button } from "../../../../ui/controls/button";
import { checkBox, switchBox } from "../../../../ui/controls/choices";
import { numberField, selectField } from "../../../../ui/controls/field";
import { askConfirm, DISCARD } from "../../../../ui/overlays/dialog";
import { createConnectionFields } from "./installed";

/**
 * Port and shift are `unknown` because they hold what an input handed over; `sanitizeBinding` goes
 * over them before a test print.
 */
type Draft = Omit<PanelPrintV2Binding, "port" | "leftShiftChars"> & {
  port: unknown;
  leftShiftChars: unknown;
};

/**
 * Also the sign that the page is still open: `tryAgain` looks this id up before it reads once
 * more.
 */
const MOUNT = "panelPrintV2DeviceSettingsMount";

const UNREAD =
  "The other counters could not be read yet, so it is not known whether every station gets its tickets.";

/** The device shown. It stays while somebody goes back and forth between the pages of Settings. */
let picked = "";

/** Which of the branch's kitchen printers a counter prints, and on what hardware: one counter at a time. */
export function createDevicePrinters(redraw: () => void) {
  const status = createStatus(redraw);
  const { say } = status;
  let devices: DeviceRecord[] = [];
  /** Nothing until all of them were read. */
  let counters: Counter[] | undefined;
  /** They were asked for in vain. */
  let areUnread = false;
  // One timer for all failed reads, so that several failures lead to a single next try.
  let nextTry: ReturnType<typeof setTimeout> | undefined;
  // Starts with this very device unless one was picked earlier; `load` corrects it if it is not
  // among the counters.
  picked ||= getStoredDeviceId();
  let drafts: Draft[] = [];
  /** Changed here and not saved yet: news of the branch's printers leaves them as they are. */
  const edited = new Set<string>();
  /** What was changed goes out once the connection is back, and nobody can take that back any more. */
  let isOnItsWay = false;
  // Set once the drafts were built with the branch's printers known. Until then the cards are held
  // back and a picked device cannot be saved.
  let isLoaded = false;
  // Whether the device shown has any bindings in the cloud; without them a text says what it
  // prints meanwhile.
  let isSetUp = false;
  // Holds until `show` has its first answer, good or bad, and keeps "No panel devices" from
  // showing too early.
  let isAsked = true;

  /** For as long as the page is open. */
  const tryAgain = () => {
    // A later failure puts the waiting try off instead of adding a second one.
    clearTimeout(nextTry);
    nextTry = setTimeout(() => void (document.getElementById(MOUNT) && load()), 5 * SECOND);
  };
  // `undefined` stands for a failed read and sets up the next try. An empty list is an answer like
  // any other.
  const noteCounters = (found: Counter[] | undefined) => {
    counters = found;
    areUnread = !found;
    if (areUnread) tryAgain();
    redraw();
  };
  // Does not wait for the counters, so the cards can appear before it is known what the others
  // print. A failure keeps the devices read earlier.
  async function readDevices(): Promise<void> {
    try {
      devices = await awaitAnswer(getBranchDevicesForPicker([getRestaurantContext().branch]));
      void lookAtCounters();
    } catch (error) {
      console.warn("[PP2] load devices failed:", messageOf(error));
      noteCounters(undefined);
    }
  }
  // Turns a failed read into `undefined`, which `noteCounters` takes as unread.
  const lookAtCounters = async () =>
    noteCounters(await readOtherCounters(devices).then(withOwnPrinters, () => undefined));
  async function load(): Promise<void> {
    await readDevices();
    // Hides the outer `counters` within this function: these are the devices one can pick, not
    // what they print.
    const counters = devices.filter(isPanelPrintSinkDevice);
    // An id that is no longer among them gives way to the first one. With an empty list, as after
    // a failed first read, `picked` stays as it is.
    if (!counters.some(({ id }) => id === picked)) picked = counters[0]?.id ?? picked;
    await show();
  }
  async function show(): Promise<void> {
    // Remembered before the wait: if another device is picked meanwhile, the answer belongs to the
    // one left behind and is dropped below.
    const device = picked;
    const stored = device === "" ? undefined : await loadBindings(device).catch(() => undefined);
    if (device !== picked) return;
    isAsked = false;
    // The drafts and `isLoaded` stay as they were, so a failed read does not wipe what is on
    // screen.
    if (!stored) {
      redraw();
      // nobody switches a printer off because its switch could not be read
      if (device !== "") tryAgain();
      return;
    }
    const find = (list: readonly Draft[], id: string) => list.find(({ printerId }) => printerId === id);
    // Goes by the branch's printers, so a stored binding whose printer is gone gets no draft. For
    // each printer an edited draft comes first, then the stored binding, then the usual one, which
    // is not ticked.
    drafts = getKitchenPrinters().map(
      (printer) =>
        (edited.has(printer.id) && find(drafts, printer.id)) ||
        (find(stored.bindings, printer.id) ?? usualBinding(printer)),
    );
    // saved without the printers that are not known yet, it would print every ticket
    isLoaded = areKitchenPrintersKnown();
    isSetUp = stored.bindings.length > 0;
    redraw();
  }
  const isChanged = () => edited.size > 0 && !isOnItsWay;
  // Makes a new draft object and a new list, and `save` relies on both to tell what it sent from
  // what was changed later. A change made while a save waits for the connection counts as unsaved
  // again.
  const change = (id: string, fields: Partial<Draft>) => {
    edited.add(id);
    isOnItsWay = false;
    drafts = drafts.map((draft) => (draft.printerId === id ? { ...draft, ...fields } : draft));
    redraw();
  };
  // Prints with the draft as it stands, saved or not. `enabled` is set for the test alone, so a
  // printer can be tried before it is ticked.
  const test = async (id: string) => {
    const draft = drafts.find(({ printerId }) => printerId === id);
    const printer = mergePrinter(
      getKitchenPrinters().find((one) => one.id === id),
      sanitizeBinding({ ...draft, enabled: true }),
    );
    if (!printer) return say("Enable printer first", "error");
    say("Testing…");
    const { success, error } = await printTestTicket(printer);
    if (success) say("Test OK", "ok");
    else say(error || "Test failed", "error");
  };
  // Without a record the bare id serves as the label, and "Device" where nothing is picked.
  const labelOf = (id: string) => {
    const device = devices.find((one) => one.id === id);
    return device ? getDevicePickerLabel(device) : id || "Device";
  };
  const save = async () => {
    if (picked === "") return say("Pick a device", "error");
    say("Saving…");
    // Held from the moment of sending, since `picked` and `drafts` may be others by the time the
    // answer comes.
    const [device, sent] = [picked, drafts];
    // Runs right after the write or, if that was held up, when it gets through at last. A draft
    // changed since then is a new object, so `includes` misses it and its id stays in `edited`:
    // with A and B sent and B changed meanwhile, only A is cleared.
    const tellSaved = async () => {
      isOnItsWay = false;
      // with a slow cloud somebody goes on changing them, or those of the next device
      for (const draft of sent) if (drafts.includes(draft)) edited.delete(draft.printerId);
      // An answer for a device left behind must not touch the state of the one now shown.
      if (device === picked) isSetUp = sent.length > 0;
      say(`Saved for ${labelOf(device)}.`, "ok");
      // The save may have closed a gap or opened one, so the counters are read again.
      await lookAtCounters();
    };
    const tellFailure = (error: unknown) => {
      // Compares the lists themselves: any change since the sending has made a new one, and then
      // something is left to save.
      isOnItsWay = error instanceof UnsentWrite && drafts === sent;
      say(failureText(error, "Save failed: "), "error");
    };
    await saveBindings(device, { bindings: sent }).then(tellSaved, (error) => {
      tellFailure(error);
      // The held-up write is told at once, and its `end` later brings the real outcome to the same
      // two handlers. `save` does not wait for that.
      if (error instanceof UnsentWrite) error.end.then(tellSaved, tellFailure);
    });
  };
  // One set of connection fields serves all cards; the printer's id tells them apart at each call.
  const connection = createConnectionFields({
    name: "pp2",
    redraw,
    test: (id) => void test(id),
    texts: {
      loading: "Loading…",
      unreachable: "Service unreachable",
      found: (count) => (count > 0 ? `${count} printer(s)` : "No printers"),
    },
  });

  // New connection fields are stamped with the time in `chosenAt`, and so is a tick; the shift and
  // the removal of a tick leave the stamp alone.
  function card(draft: Draft): TemplateResult | typeof nothing {
    const { printerId: id, enabled, leftShiftChars } = draft;
    const printer = getKitchenPrinters().find((one) => one.id === id);
    // The drafts may be older than the list of printers: one deleted since then draws no card.
    if (!printer) return nothing;
    // The id for "all" is no group of its own and is not counted; with it and one other the hint
    // says "1 group(s)".
    const groups = printer.groupIds.filter((group) => group !== GROUP_ALL_ID).length;
    return html`<article class="printers-card" data-binding=${id}>
      <header>
        ${checkBox({
          label: printer.isMain ? "Main" : printer.name,
          checked: enabled,
          hint: `${id}${groups > 0 ? ` · ${groups} group(s)` : ""}`,
          onChange: (checked) => change(id, checked ? ticked(draft, printer) : { enabled: false }),
        })}
      </header>
      <div class="printers-fields">
        ${connection(id, draft, (fields) => change(id, { ...fields, chosenAt: currentTime() }))}
        ${numberField({
          label: "Shift",
          name: `pp2-${id}-shift`,
          value: String(leftShiftChars ?? ""),
          onInput: (value) => change(id, { leftShiftChars: value }),
        })}
      </div>
    </article>`;
  }

  /** Why the kitchen lacks tickets as all is saved by now; `groups` are those of the menu. */
  const gaps = (groups: readonly string[] = [], named?: readonly string[]) => {
    // Clears up three cases: counters read, so the gaps are worked out; asked for in vain, so the
    // page says it does not know; still being read, so nothing is said yet.
    const kitchen = { printers: getKitchenPrinters(), groups, named, now: currentTime() };
    if (counters) return gapsIn({ ...kitchen, counters });
    return areUnread ? UNREAD : "";
  };

  return {
    load: () => void load(),
    // For use outside this page: adds the gap of the screens and the groups of the menu. Parts
    // with nothing to say are filtered out before the rest are joined.
    gaps: (groups: readonly string[]) =>
      [devices.length > 0 && screenGap(devices), gaps(groups, findNamedGroups())].filter(Boolean).join(" "),
    isChanged,
    // Picking another device asks first if something is unsaved. A refusal only redraws, with
    // `picked` unchanged; otherwise the edits are forgotten and `isLoaded` is taken back, so the
    // old drafts are neither shown nor saved for the new device.
    view(): TemplateResult {
      const options = devices
        .filter(isPanelPrintSinkDevice)
        .map(({ id }) => ({ value: id, label: labelOf(id) }));
      const none = isAsked ? "Reading the devices…" : "No panel devices";
      return html`<section id=${MOUNT} class="settings-card">
        <h2>Device printers</h2>
        <div class="printers-bar">
          ${selectField({
            label: "Device",
            name: "pp2-device",
            value: picked,
            options: options.length > 0 ? options : [{ value: "", label: none }],
            async onInput(value) {
              // what is ticked for one device is not for the next
              if (isChanged() && !(await askConfirm(DISCARD))) return redraw();
              picked = value;
              edited.clear();
              isLoaded = false;
              say("Loading…");
              void show().then(() => say(""));
            },
          })}
          ${button({
            label: "Save device",
            look: "main",
            onTap: () => void save(),
            ...(!isLoaded && picked !== "" && { disabled: "The device's printers could not be read yet." }),
          })}
          <span>${isAsked ? nothing : labelOf(picked)}</span>
        </div>
        ${
          isLoaded && picked !== getStoredDeviceId()
            ? html`<p>"Load" and "Test" use the printers of this computer, not those of ${labelOf(picked)}.</p>`
            : nothing
        }
        ${isLoaded && !isSetUp && drafts.length > 0 ? html`<p>${unsavedText(counters)}</p>` : nothing}
        ${
          isAsked || !isLoaded
            ? html`<p class="printers-none">${picked === "" ? nothing : "Reading what this device prints…"}</p>`
            : drafts.length === 0
              ? html`<p class="printers-none">Add printer routes in Kitchen Print V2 above first. "Save to Cloud" brings them here.</p>`
              : drafts.map(card)
        }
        ${status.view(gaps())} ${viaKitchenView(devices, redraw)}
      </section>`;
    },
  };
}

/** Of a device that was never saved here. */
function unsavedText(counters: readonly Counter[] | undefined): string {
  const printers = getKitchenPrinters();
  // The printers that fall to the device shown as long as it has saved nothing. The list is empty
  // while the counters are unknown, and the next line returns before it is used.
  const own = printers.filter((printer) => counters && whoPrints(printer, counters).counter?.id === picked);
  if (!counters) return "";
  if (own.length === 0)
    return "Other devices print the tickets. Tick what this one is to print, and save it.";
  // With "Main" and "Pass" in the branch and only "Pass" falling to this device, the text names
  // "Pass"; with both it says every ticket.
  const what = own.length === printers.length ? "every ticket" : `the tickets for ${namesOf(own)}`;
  return `This device prints ${what} until it is saved here: then it prints those that are ticked.`;
}

const namesOf = (printers: readonly KitchenPrintV2Printer[]) =>
  printers.map(({ name }) => `"${name}"`).join(", ");

/** Whoever ticks a printer that was replaced wants the new one, not what stood there before. */
function ticked(draft: Draft, printer: KitchenPrintV2Printer): Partial<Draft> {
  const { connectionType, outputMode, printerName, ipAddress, port } = printer;
  // Taken over as a whole, so that the address of one connection is not left beside the type of
  // another.
  const way = { connectionType, outputMode, printerName, ipAddress, port };
  // Spreading `false` adds nothing, so a binding that is not outdated keeps its own connection.
  return { ...(isOutdated(draft, printer) && way), enabled: true, chosenAt: currentTime() };
}

/**
 * Where a printer starts on a device that has no binding for it: not ticked, with address, port
 * and shift from the branch. The printer's name stays empty, to be chosen for this device.
 */
const usualBinding = ({
  id,
  connectionType,
  ipAddress,
  port,
  leftShiftChars,
}: KitchenPrintV2Printer): Draft => ({
  printerId: id,
  enabled: false,
  connectionType,
  outputMode: connectionType === "usb" ? "gdi" : "raw",
  printerName: "",
  ipAddress,
  port,
  leftShiftChars,
});

/** A counter without a printer. */
function viaKitchenView(devices: readonly DeviceRecord[], redraw: () => void): TemplateResult {
  // Read at each drawing, because `change` writes the settings and keeps no copy here.
  const { enabled, deviceId } = getPanelPrintViaKitchenSettings();
  // The first of them is filled in when the switch is used and no kitchen was chosen before.
  const kitchens = devices.filter(({ type }) => type === "kitchen");
  const change = (fields: Partial<PanelPrintViaKitchenSettings>) => {
    setPanelPrintViaKitchenSettings(fields);
    // Must follow the write above: the patch is built without `fields`, from the settings as they
    // stand by then.
    deviceChanges.add(getPanelPrintViaKitchenCloudPatch());
    redraw();
  };
  return html`<div class="printers-bar">
    ${switchBox({
      label: "Print this counter's receipts in the kitchen",
      checked: enabled,
      hint: "For a counter without a printer, where the kitchen's computer has one",
      onChange: (checked) => change({ enabled: checked, deviceId: deviceId || textOf(kitchens[0]?.id) }),
    })}
    ${
      enabled
        ? selectField({
            label: "Kitchen device",
            name: "pp2-kitchen",
            value: deviceId,
            options: [
              { value: "", label: "None" },
              ...kitchens.map(({ id, name }) => ({ value: id, label: textOf(name) || id })),
            ],
            onInput: (id) => change({ deviceId: id }),
          })
        : nothing
    }
  </div>`;
}
