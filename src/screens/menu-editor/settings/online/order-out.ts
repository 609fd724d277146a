/*
 * Draws the delivery block of the online ordering page and talks to the cloud about the OrderOut
 * account. Address, location, menu and switch live in the page's `form` and go out with its save,
 * whereas the key stays in a variable here until `sendKey` has delivered it. `status` holds the
 * last answer about the set-up, and being undefined means unknown, not missing. Loading menus and
 * updating IDs are steps of their own: both check for a key and send a typed one before they make
 * their request, which carries an empty key.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { firstText, messageOf, textOf } from "../../../../base/text";
import { readTime, SECOND } from "../../../../base/time";
import { callChannel, getFirebaseCallableErrorMessage } from "../../../../services/channels/functions";
import {
  buildOrderOutMenuDetailText,
  formatOrderOutMenuOptionText,
  truncateOrderOutMenuText,
} from "../../../../services/channels/rules/order-out";
import { askBranchSettings, saveBranchSettings } from "../../../../services/cloud/branch-settings";
import type { OrderOutMenu } from "../../../../services/cloud/rules/channel-functions";
import type { AnswerOf } from "../../../../services/cloud/rules/functions";
import { button } from "../../../../ui/controls/button";
import { checkBox } from "../../../../ui/controls/choices";
import { passwordField, selectField, textField } from "../../../../ui/controls/field";
import { showToast } from "../../../../ui/overlays/toast";
import { askAdminPin } from "../../admin/pin";
import { type Form, tellEnd } from "../form";
import type { Settings } from "../section";
import { allViewOptions, viewChoice } from "../view-options";
import { oneAtATime } from "./steps";
import { showOrderOutSyncResultModal } from "./sync-result";
import type { OnlineValues } from "./values";

/**
 * Lets the answer's type follow the function's declaration. Its fields are read with fallbacks
 * below, as the answer may be absent.
 */
type Status = AnswerOf<"getOrderOutSetupStatus">;

/** Loaded once for the page: the account's menus hardly change. */
let loaded: { branch: string; menus: OrderOutMenu[] } | undefined;
/**
 * Kept outside the function, so the block is still unfolded when the section is opened again on
 * the same page.
 */
let isUnfolded = false;

const fail = (text: string) => showToast(text, "error", { place: "top", ttlMs: 6_500 });

/**
 * Delivery by OrderOut, which is set up once. The key of its account stands in the field until the cloud has it, and nowhere
 * else.
 */
export function orderOut({
  settings: { branch, stored, views, redraw },
  form,
  save,
}: {
  settings: Settings;
  form: Form<OnlineValues>;
  /**
   * The save of the whole page, hours included, not one of the delivery fields alone.
   */
  save: () => Promise<void>;
}) {
  // the platform may be silent for minutes: opening hours can be saved all the same
  const steps = oneAtATime(redraw);
  let status: Status | undefined;
  // Kept out of `form`, so it is not among the values that the page's save turns into branch
  // settings.
  let key = "";
  // While `text` is empty, the time of the last sync stands in its place.
  let sync = { text: "", look: "" };
  // An empty object before the settings are loaded, so that reading a field gives undefined
  // instead of throwing.
  const known = () => stored() ?? {};
  const choice = viewChoice(branch, "thirdPartyViewId", redraw);
  const thirdPartyView = () => {
    const { thirdPartyOrderViewId, orderOutViewId } = known();
    return choice.current(views(), known(), thirdPartyOrderViewId, orderOutViewId);
  };

  const askStatus = () => callChannel("getOrderOutSetupStatus", { branchCode: branch }, 8 * SECOND);
  // Does not reject, which is why callers may start it without waiting. After a failure the former
  // status stays, and the page goes on showing it.
  const readStatus = async () => {
    try {
      status = await askStatus();
      redraw();
    } catch (error) {
      console.warn("[ORDEROUT] The set-up is not known:", messageOf(error));
    }
  };
  void readStatus();

  /** Only when the cloud says so: while it is silent nobody knows. */
  const isWithoutKey = async () => {
    // A typed key or one already confirmed needs no question. Otherwise the cloud is asked again,
    // because an earlier "no" may be out of date.
    if (key.trim() !== "" || status?.apiKeyConfigured) return false;
    status = await askStatus().catch(() => undefined);
    // Compared with false itself: after a failed call the value is undefined, the result is false,
    // and the caller goes on instead of reporting a missing key.
    return status?.apiKeyConfigured === false;
  };
  // Does nothing when the field is empty, so callers need not check first. A refusal is passed on,
  // and the key stays in the field for another try.
  const sendKey = async () => {
    const apiKey = key.trim();
    if (apiKey === "") return;
    // The trimmed key is held in `apiKey` across the wait. If "abc" was sent and the field says
    // "abcd" by then, the field is left alone and "abcd" goes out with the next call.
    await callChannel("setOrderOutApiKeySecure", { branchCode: branch, apiKey }, 20 * SECOND);
    // another one may have been typed meanwhile
    if (key.trim() === apiKey) key = "";
    redraw();
  };

  // The key has to reach the cloud before the menus are asked for, since that request sends an
  // empty one. If the key is refused, the list is not requested.
  const loadMenus = async () => {
    if (await isWithoutKey()) {
      return fail("Enter OrderOut API Key, or save it first via Save Online Ordering Settings.");
    }
    try {
      await sendKey();
    } catch (error) {
      return fail(getFirebaseCallableErrorMessage(error, "Failed to save API key on server"));
    }
    try {
      // the cloud has the key by now
      const { menus = [] } = await callChannel("orderOutListMenus", { branchCode: branch, apiKey: "" });
      // Stored with its branch, because this outlives the section and `menuOptions` must not offer
      // the menus of another branch.
      loaded = { branch, menus };
    } catch (error) {
      // No return here: the status is read after a failure as well, as the key may have been taken
      // just before. A list loaded earlier stays.
      fail(getFirebaseCallableErrorMessage(error, "Failed to load menus"));
    }
    await readStatus();
  };

  const saySync = (text: string, look = "") => {
    sync = { text, look };
    redraw();
  };

  // Works with the menu that was selected when the button was drawn, so a later choice does not
  // change a run under way. A PIN is asked for before anything is read or sent.
  const updateIds = async (menuId: string) => {
    const approval = await askAdminPin({
      action: "orderOutSyncMenuIds",
      reason: "Update OrderOut external IDs",
      texts: { title: "Update IDs", message: "Enter the PIN of somebody who may change the menu." },
      refused: "❌ This PIN is not authorized.",
    });
    if (!approval) return;
    try {
      // this page hears a moment later of what Load Menus has brought
      const restaurantId =
        textOf(known().orderOutRestaurantId) ||
        textOf((await askBranchSettings(branch)).orderOutRestaurantId);
      // The three requirements are checked before the first write, so an incomplete set-up changes
      // neither key nor settings.
      if (restaurantId === "") throw new Error("OrderOut Restaurant ID is required.");
      if (menuId === "") throw new Error("OrderOut Menu ID is required.");
      if (await isWithoutKey()) {
        throw new Error(
          "OrderOut API Key is required. Enter it above or Save Online Ordering Settings first.",
        );
      }
      saySync("Saving settings...");
      // a key that is refused changes nothing
      await sendKey();
      // The request that follows names neither the menu nor the view, so both are stored first.
      // They remain stored if the sync then fails.
      await saveBranchSettings(branch, { orderOutMenuId: menuId, thirdPartyViewId: thirdPartyView() });
      saySync("Running sync (exact-name match)...");
      const request = { branchCode: branch, apiKey: "", dryRun: false } as const;
      const result = await callChannel("orderOutSyncMenuIds", request);
      // Missing counts are taken as 0. With 12 matched and 3 unmatched the line reports the 3 as a
      // failure; with 12 and 0 it says that all 12 matched. The result window opens in both cases.
      const { matchedCount = 0, unmatchedCount = 0 } = result;
      if (unmatchedCount > 0) saySync(`Done — ${unmatchedCount} unmatched items`, "setting-failed");
      else saySync(`Done — all ${matchedCount} items matched!`);
      showOrderOutSyncResultModal(result);
    } catch (error) {
      // The same text goes to two places: the toast disappears after 6.5 seconds, the line below
      // the buttons stays.
      const text = getFirebaseCallableErrorMessage(error, "Failed to update OrderOut IDs.");
      saySync(text, "setting-failed");
      fail(`❌ Failed to update OrderOut IDs: ${text}`);
    }
  };

  // The selected id has to be among the options even before the menus are loaded. With "m7" stored
  // and just "m1" loaded, the result is "m7" marked as saved, then "m1". With nothing stored, the
  // entry that asks to load menus comes first.
  const menuOptions = (menuId: string) => {
    const menus = loaded?.branch === branch ? loaded.menus.filter(({ id }) => textOf(id) !== "") : [];
    const listed = menus.map((menu) => ({
      value: textOf(menu.id),
      label: formatOrderOutMenuOptionText(menu),
    }));
    const isListed = menuId === "" || listed.some(({ value }) => value === menuId);
    const own = isListed ? [] : [{ value: menuId, label: `${menuId} (saved) [${menuId}]` }];
    const none = menuId === "" ? [{ value: "", label: "— Load menus —" }] : [];
    return [...none, ...own, ...listed];
  };

  // Keeps a stored location selectable in the same way, but offers the empty choice in every case,
  // so the location can be cleared again. The text of that choice depends on whether the cloud
  // named any places.
  const placeOptions = (posId: string) => {
    const places = (status?.posRestaurants ?? []).filter(({ id }) => textOf(id) !== "");
    const first =
      places.length > 0 ? "— Select POS location —" : "— Enter API key & Save, then reopen settings —";
    const isListed = posId === "" || places.some(({ id }) => id === posId);
    return [
      { value: "", label: first },
      ...(isListed ? [] : [{ value: posId, label: `${posId} (saved)` }]),
      ...places.map(({ id, name, address }) => ({
        value: id,
        label: truncateOrderOutMenuText(address ? `${id} — ${address}` : name || id, 96),
      })),
    ];
  };

  // Draws from the values it is given, so typed changes show at once. The ids of menu and location
  // are looked up in what the cloud has sent; until then the details have less to say.
  const setUp = (values: OnlineValues): TemplateResult => {
    const { menuId, posId } = values;
    // Before the menus are loaded, an object with nothing but the id takes the menu's place in the
    // detail text.
    const menu = loaded?.menus.find(({ id }) => textOf(id) === menuId) ?? { id: menuId };
    const address = status?.posRestaurants?.find(({ id }) => id === posId)?.address;
    // A time that cannot be read becomes 0, and then no last sync is shown instead of one in 1970.
    const syncedAt = readTime(known().orderOutIdsLastSyncAt) ?? 0;
    const synced = syncedAt > 0 ? `Last sync: ${new Date(syncedAt).toLocaleString()}` : "";
    // The fields are saved in different ways. Address, location, menu and switch are typed into
    // the form and wait for a save; the 3rd party view is stored as soon as it is picked; the key
    // goes to its own variable. The restaurant ID is disabled, as it comes from the cloud. Picking
    // a view clears the sync line unless a sync is running, whose progress would be lost.
    return html`<div class="setting-columns online-delivery">
      <div id="onlineOrderDeliveryLocationBlock">
        ${checkBox({
          id: "onlineOrderDeliveryEnabledToggle",
          label: "Enable OrderOut delivery on online checkout",
          checked: values.hasDelivery,
          onChange: (hasDelivery) => form.type({ hasDelivery }),
        })}
        <h3>Delivery location (per branch)</h3>
        <p class="setting-note">
          Used for address autocomplete near your restaurant. If OrderOut POS address is wrong, enter the correct street
          address here (each branch can differ).
        </p>
        ${textField({
          label: "Restaurant address for delivery search:",
          name: "deliveryRestaurantAddressInput",
          placeholder: "12 Example Street, Springfield",
          value: values.address,
          onInput: (text) => form.type({ address: text }),
        })}
        ${selectField({
          label: "OrderOut POS location (menu sync):",
          name: "orderOutPosRestaurantIdSelect",
          value: posId,
          options: placeOptions(posId),
          onInput: (chosen) => form.type({ posId: chosen }),
        })}
        <p id="orderOutPosRestaurantDetailLine" class="setting-note">${address ? `OrderOut address: ${address}` : ""}</p>
      </div>
      <div>
        <h3>OrderOut account</h3>
        ${passwordField({
          label: "OrderOut API Key:",
          name: "orderOutApiKeyInput",
          autocomplete: "new-password",
          placeholder: status?.apiKeyConfigured
            ? "Key saved on server — re-enter only to replace"
            : "Enter key, then Save Online Ordering Settings",
          hint: "Saved securely on the server when you click Save Online Ordering Settings (not visible in config or to other devices).",
          value: key,
          onInput(typed) {
            key = typed;
            redraw();
          },
        })}
        ${textField({
          label: "OrderOut Restaurant ID:",
          name: "orderOutRestaurantIdInput",
          value: textOf(known().orderOutRestaurantId),
          hint: "OrderOut tells it when the menus are loaded.",
          disabled: true,
          onInput() {},
        })}
        ${button({
          label: "Save Online Ordering Settings",
          busy: form.isSaving(),
          onTap: () => void save(),
        })}
      </div>
      <div>
        <h3>OrderOut ID Sync</h3>
        <p class="setting-note">
          Maps OrderOut menu item <code>external_data</code> to POS card IDs from the selected 3rd Party View using exact
          name match.
        </p>
        ${selectField({
          label: "3rd Party View ID:",
          name: "thirdPartyViewSelect",
          value: thirdPartyView(),
          options: allViewOptions(views(), thirdPartyView()),
          hint: "Used by Uber / DoorDash / Grubhub incoming orders to backfill kitchen fields (prep / printToKitchen).",
          onInput(chosen) {
            // what runs goes on with the view that was chosen then
            if (!steps.isRunning("ids")) saySync("");
            void tellEnd(choice.pick(chosen), saySync, () => sync.text);
          },
        })}
        ${selectField({
          label: "OrderOut Menu:",
          name: "orderOutMenuIdSelect",
          value: menuId,
          options: menuOptions(menuId),
          onInput: (chosen) => form.type({ menuId: chosen }),
        })}
        <p id="orderOutMenuDetailLine" class="setting-note">${buildOrderOutMenuDetailText(menu, menuId)}</p>
        <div class="online-acts">
          ${button({
            id: "orderOutLoadMenusBtn",
            label: steps.isRunning("menus") ? "Loading..." : "Load Menus",
            busy: steps.isRunning("menus"),
            onTap: () => void steps.run("menus", loadMenus),
          })}
          ${button({
            id: "orderOutUpdateIdsBtn",
            label: "Update IDs",
            busy: steps.isRunning("ids"),
            onTap: () => void steps.run("ids", () => updateIds(menuId)),
          })}
        </div>
        <p id="orderOutUpdateIdsStatus" class="setting-status ${sync.look}" role="status">${sync.text || synced}</p>
      </div>
    </div>`;
  };

  const toggle = () => {
    isUnfolded = !isUnfolded;
    redraw();
  };

  return {
    thirdPartyView,
    readStatus,
    sendKey,
    // Trims like `sendKey`, so blanks alone do not announce a key that would then not be sent.
    hasKey: () => key.trim() !== "",
    // The address entered for delivery comes first, then the restaurant's general one, then the
    // one the cloud reported. Until the status has arrived, the last is simply absent.
    storedAddress: () =>
      firstText(
        known().deliveryRestaurantAddress,
        known().restaurantAddress,
        status?.deliveryRestaurantAddress,
      ),
    storedPlace: () => firstText(known().orderOutPosRestaurantId, status?.posRestaurantId),
    async requireKey({ hasDelivery }: OnlineValues): Promise<void> {
      // With delivery off the cloud is not asked at all, so hours can be saved without waiting for
      // it. A cloud that does not answer does not stop the save either.
      if (!hasDelivery || !(await isWithoutKey())) return;
      throw new Error(
        "Online delivery requires OrderOut API key. Enter it above, then Save Online Ordering Settings.",
      );
    },
    content(values: OnlineValues): TemplateResult {
      // Goes by the stored settings and not by `values`: ticking the box changes nothing in this
      // line until it is saved.
      const { text, look } = deliveryLine(known(), status);
      return html`<section class="online-order-out ${isUnfolded ? "is-open" : ""}">
        <header>
          <h3>Delivery with OrderOut</h3>
          <p id="onlineOrderDeliveryStatusLine" class=${look || "setting-note"}>${text}</p>
          ${button({
            id: "orderOutSetUpBtn",
            label: isUnfolded ? "Hide" : "Set up",
            look: "quiet",
            sign: isUnfolded ? "up" : "down",
            onTap: toggle,
          })}
        </header>
        ${isUnfolded ? setUp(values) : nothing}
      </section>`;
    },
  };
}

/** Whether guests can have it delivered, and what is missing. */
function deliveryLine(settings: Record<string, unknown>, status: Status | undefined) {
  // The order of the checks decides what is reported: the first thing missing wins. Off comes
  // first, because then nothing else matters; anything but a stored true counts as off.
  if (settings.onlineOrderDeliveryEnabled !== true) {
    return { text: "Delivery is off for online checkout.", look: "" };
  }
  const waits = (text: string) => ({ text, look: "setting-waiting" });
  // Needs the settings alone, so it can be told even while the status is unknown.
  if (textOf(settings.orderOutRestaurantId) === "") {
    return waits("Delivery is on but Restaurant ID is missing — save OrderOut settings or run ID sync.");
  }
  // Has to stand before the check of the key: without a status, a missing key would be claimed
  // though nobody knows.
  if (!status) return waits("Delivery is on. OrderOut does not answer, so it is not known whether it works.");
  if (!status.apiKeyConfigured) {
    return waits(
      "Delivery is on but API key is missing — enter key above and click Save Online Ordering Settings.",
    );
  }
  // The search centre is optional. Without it delivery still counts as live, and the text suggests
  // entering an address.
  const centre = textOf(status.deliveryAddressBias?.addressLine);
  const text = centre
    ? `Delivery is live. Search center: ${centre}`
    : "Delivery is live: set restaurant address above if autocomplete is not local enough.";
  return { text, look: "setting-done" };
}
