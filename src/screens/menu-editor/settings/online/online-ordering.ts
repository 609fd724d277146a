/*
 * Draws the online ordering settings of one branch and saves them. A redraw calls `content`, which
 * has `menu` show the chosen view and then lays what is typed in `form` over that view's document
 * and the branch settings. A save splits the values again: hours and payment link go into the
 * menu's document, the rest into the branch settings, followed by the delivery key and the link.
 * The link and delivery parts keep state of their own and get the shared `redraw`; the link runs
 * its work in the same `steps` as the save.
 */
import { html, type TemplateResult } from "lit-html";
import { currentTime } from "../../../../base/clock";
import { isWebAddress, joinNames, messageOf, readFlag, textOf } from "../../../../base/text";
import { MINUTE } from "../../../../base/time";
import { saveOnlineMenu } from "../../../../services/channels/online-ordering";
import { hasOrderLink, isSoldOnline, readOnlineMenu } from "../../../../services/channels/rules/online-order";
import { openNow } from "../../../../services/channels/rules/open-now";
import { WEEK_DAYS, type WeeklySchedule } from "../../../../services/channels/rules/opening-hours";
import { UnsentWrite } from "../../../../services/cloud/branch";
import { saveBranchSettings } from "../../../../services/cloud/branch-settings";
import { unpricedOf } from "../../../../services/menu/sold-menu";
import type { View } from "../../../../services/menu/views";
import { badge } from "../../../../ui/content/badge";
import { rowsNote } from "../../../../ui/content/rows";
import { checkBox } from "../../../../ui/controls/choices";
import { selectField, textField } from "../../../../ui/controls/field";
import { changedFields, createForm } from "../form";
import { menuOnScreen } from "../menu-on-screen";
import { openingHours, refuseHalfTimes } from "../opening-hours";
import type { OpenSection } from "../section";
import { kioskViewOf, noMenuYet, onlineViewOptions, stillShown, viewChoice } from "../view-options";
import { orderLink } from "./order-link";
import { orderOut } from "./order-out";
import { oneAtATime } from "./steps";
import type { OnlineValues } from "./values";
import "./online.css";

/** Ticked again with each load of the page. */
let isForKiosks = true;

/** What guests get who order from their sofa: the menu, when, and the way to it. */
export const onlineOrderingSection: OpenSection = (settings) => {
  const { branch, stored, views, redraw } = settings;
  const form = createForm<OnlineValues>(redraw);
  const steps = oneAtATime(redraw);
  const choice = viewChoice(branch, "onlineOrderViewId", redraw);
  // The menu counts as in use while something is typed or while a save, a new link or a domain
  // binding runs. The names must match those given to `steps.run`, here and in the link part.
  const menu = menuOnScreen(branch, {
    isInUse: () => form.isTyped() || ["save", "link", "domain"].some(steps.isRunning),
    forget() {
      form.forget();
      // `link` is declared further down, so `forget` must not be called before this function has
      // run to its end.
      link.forget();
    },
    hearNews: redraw,
  });
  const { place } = menu;
  /** What the last save has to say about them. */
  let links: string[] = [];
  const link = orderLink({
    place,
    steps,
    redraw,
    // Takes the values at the moment the link has been made, not those from when the page opened.
    // No kiosk views are passed, so making a link leaves the kiosks' hours out.
    enable: async () => saveShown(valuesOf(stored()!, menu.view()!)),
  });
  // `save` is a constant declared below. The arrow puts off reading it until somebody taps, where
  // passing `save` itself would throw here.
  const delivery = orderOut({ settings, form, save: () => save() });
  /** Of the menus that were on screen: the list of all is as old as this page. */
  const soldNow = new Map<string, boolean>();
  // the restaurant opens and closes while this is on screen
  const clock = setInterval(redraw, MINUTE);

  const menuOf = (known: Record<string, unknown>) => choice.current(views(), known, "main");

  // What was typed belongs to the view that is left. It is dropped first, or it would lie over the
  // hours of the new one.
  const chooseView = (chosen: string) => {
    form.forget();
    void form.choose({
      name: "The view for online orders and its settings",
      done: "✅ Online ordering view saved.",
      saved: "View changed. Generate a new link for this view.",
      write: () => choice.pick(chosen),
    });
  };

  // Joins two sources in one flat set of values: hours and payment link from the menu's document
  // (`before`), the delivery fields from the branch settings (`known`), with what `delivery` falls
  // back on. Both must be loaded.
  const valuesOf = (known: Record<string, unknown>, before: Record<string, unknown>): OnlineValues => {
    const { hours, paymentLink } = readOnlineMenu(before);
    return form.values({
      ...hours,
      paymentLink,
      hasDelivery: readFlag(known.onlineOrderDeliveryEnabled),
      address: delivery.storedAddress(),
      posId: delivery.storedPlace(),
      menuId: textOf(known.orderOutMenuId),
    });
  };

  const hoursOf = (values: OnlineValues) =>
    Object.fromEntries(WEEK_DAYS.map((day) => [day, values[day]])) as WeeklySchedule;

  // Throws at once, not through a promise, when times or link are refused. Both callers are async
  // functions, which turns that into a rejection before anything is sent. The name given to
  // `refuseHalfTimes` is the id of the block of days in `columns`, so change both together.
  const saveShown = (values: OnlineValues, kioskViews: readonly string[] = []) => {
    refuseHalfTimes("onlineOrderWeeklyScheduleRows");
    const paymentLink = values.paymentLink.trim();
    // An empty link is allowed and means there is none; blanks alone count as empty after the
    // trim.
    if (paymentLink !== "" && !isWebAddress(paymentLink)) {
      throw new Error("The payment link must be a web address that begins with https://.");
    }
    return saveOnlineMenu(place(), menu.view()!, { hours: hoursOf(values), paymentLink }, kioskViews);
  };

  // Runs strictly in order, and a step that fails keeps the later ones from starting. Settings and
  // menu must be loaded, as the exclamation marks take for granted.
  const write = async () => {
    const values = valuesOf(stored()!, menu.view()!);
    // Comes before the first write, so delivery without a key stops the save while nothing has
    // changed yet.
    await delivery.requireKey(values);
    // the cloud may have taken its time
    const known = stored()!;
    // Has to be asked before `sendKey`, which empties the field once the key is taken.
    const hasNewKey = delivery.hasKey();
    // guests are not offered what nobody delivers: a new key has to be taken first
    const waitsForKey = hasNewKey && values.hasDelivery;
    // With a new key and delivery ticked, the switch is left out here and set by a second write
    // after the key. With delivery unticked, false goes along with the rest at once, new key or
    // not.
    const wanted = {
      // another one may be chosen by now
      onlineOrderViewId: menuOf(known),
      thirdPartyViewId: delivery.thirdPartyView(),
      orderOutMenuId: values.menuId,
      deliveryRestaurantAddress: values.address.trim(),
      orderOutPosRestaurantId: values.posId,
      ...(!waitsForKey && { onlineOrderDeliveryEnabled: values.hasDelivery }),
      ...(isForKiosks && { kioskViewId: kioskViewOf(views(), known) }),
    };
    // A set, because the view on screen may be the kiosks' own: "main" and "main" become one
    // entry. `wanted.kioskViewId` is there whenever the box is ticked, since the same flag put it
    // in.
    const kiosks = isForKiosks ? new Set([place().viewId, wanted.kioskViewId!]) : [];
    // the hours first: without the cloud they stay as they are, and then nothing else is to change either
    await saveShown(values, [...kiosks]);
    // Compares with the settings read after the key check. The error is extended and thrown on
    // rather than replaced, so it remains an `UnsentWrite`, and the key is not sent.
    await saveBranchSettings(branch, changedFields(known, wanted)).catch((error) => {
      if (error instanceof UnsentWrite && hasNewKey) {
        error.message += " The OrderOut API key was not sent: set up delivery once more then.";
      }
      throw error;
    });
    // By now hours and settings are stored, which the new message has to say. A refused key also
    // skips the line that switches delivery on, so the stored switch stays as it was.
    await delivery.sendKey().catch((error) => {
      throw new Error(`The OrderOut API key was not taken, all else is saved: ${messageOf(error)}`);
    });
    if (waitsForKey) await saveBranchSettings(branch, { onlineOrderDeliveryEnabled: true });
    // Failed domain or token calls come back as lines of text, so they do not turn a finished save
    // into a failed one.
    links = await link.ensure();
  };

  const save = async () => {
    const saving = () =>
      form.save({
        name: "The online ordering settings",
        // A function, because `links` is filled at the end of `write`; a text built here would
        // show those of the save before.
        done: () => ["✅ Online ordering settings saved.", ...links].join("\n"),
        write,
      });
    // what is typed while one runs is saved after it
    await (steps.isRunning("save") ? saving() : steps.run("save", saving));
    // The save may have sent a key, so the set-up is asked for anew. Nobody waits for it, and it
    // logs its own failure.
    void delivery.readStatus();
  };

  const columns = (known: Record<string, unknown>): TemplateResult => {
    const chosen = menuOf(known);
    // Must come before `menu.view()` and `place()` are read. From here on `viewId` is the view on
    // screen and `chosen` the one wanted; the picker shows the first, the notes about other menus
    // and prices go by the second.
    menu.show(chosen);
    const view = menu.view();
    const { viewId } = place();
    const options = onlineViewOptions(views(), viewId);
    const picker = selectField({
      label: "View:",
      name: "onlineOrderViewSelect",
      value: viewId,
      options,
      hint: "Note: Online Order works by View ID. If you switch the view, save settings and regenerate link or re-bind domain.",
      ...stillShown(options, viewId, chosen),
      onInput: chooseView,
    });
    // Without the document there are no hours to draw. The empty second block keeps the two
    // columns, so the link block stays in its place.
    if (!view) return html`<div>${picker}${menu.note()}</div><div></div>`;
    soldNow.set(viewId, isSoldOnline(view));
    // What was read from a document wins over the list, even when it is false: a view listed as
    // sold but seen switched off is not named. `||` would bring the list's answer back.
    const others = views()?.filter(
      ({ id, isSoldOnline }) => id !== chosen && (soldNow.get(id) ?? isSoldOnline),
    );
    const values = valuesOf(known, view);
    const kioskViewId = kioskViewOf(views(), known);
    const kioskView = views()?.find(({ id }) => id === kioskViewId)?.name ?? kioskViewId;
    // A change to a day is typed as the whole day, spread over what the form holds now and not
    // over the drawn value. So a start and then an end, both entered before the next redraw, are
    // both kept. The kiosk hint says open all day when no day is closed and start and end are
    // empty throughout.
    return html`<div>
        ${picker}
        <h3>Weekly schedule</h3>
        <div id="onlineOrderWeeklyScheduleRows">
          ${openingHours(values, (day, typed) => form.type({ [day]: { ...form.values(values)[day], ...typed } }))}
        </div>
        <p class="setting-note">Set each day for online orders. Turn on Closed to stop orders for that day.</p>
      </div>
      <div>
        ${guestsNow(view, known)}${othersNote(others)}${unpricedNote(chosen)}
        ${textField({
          label: "Stripe Checkout (Card):",
          name: "onlineOrderPaymentLink",
          placeholder: "https://pay.example.com/your-restaurant",
          hint: "For an ordering page of your own that books what guests pay. Guests of the link here pay when they fetch their order.",
          value: values.paymentLink,
          onInput: (paymentLink) => form.type({ paymentLink }),
        })}
        ${checkBox({
          id: "onlineApplyForKioskToggle",
          label: "Apply for Kiosk",
          hint: WEEK_DAYS.every((day) => !values[day].closed && values[day].start + values[day].end === "")
            ? "Kiosks get these hours, too: open all day."
            : `Save also replaces the hours of the kiosks (${kioskView}) by these.`,
          checked: isForKiosks,
          onChange(isChecked) {
            isForKiosks = isChecked;
            redraw();
          },
        })}
        ${form.actions({
          id: "saveOnlineOrderSettingsBtn",
          label: "Save Online Ordering Settings",
          look: "main",
          large: true,
          onTap: () => void save(),
        })}
      </div>`;
  };

  return {
    content: () => {
      const known = stored();
      if (!known) return html`<div class="setting-body">${rowsNote({ state: "loading" }, "")}</div>`;
      const none = noMenuYet(branch, views());
      if (none) return html`<div class="setting-body">${none}</div>`;
      // first: it says whose document that is
      const hours = columns(known);
      const view = menu.view();
      // Delivery waits for the document too, since `valuesOf` reads the hours from it. The link
      // block is drawn without it, with its two working buttons disabled.
      return html`<div class="setting-body setting-columns">
        ${hours}
        <div class="online-links">${link.content(view)}</div>
        ${view ? delivery.content(valuesOf(known, view)) : ""}
      </div>`;
    },
    end() {
      menu.end();
      // Without this the timer would go on redrawing every minute after the page is left.
      clearInterval(clock);
    },
  };
};

/** What is closed for the menu that is chosen stays open there. */
function othersNote(sold: readonly View[] = []): TemplateResult | "" {
  if (sold.length === 0) return "";
  const names = joinNames(sold.map(({ name }) => `"${name}"`));
  return html`<p class="setting-waiting">Guests with an older link or domain still order from ${names}.</p>`;
}

/**
 * Goes by the view's id and not by its document, so unlike the hours it needs nothing from `menu`.
 */
function unpricedNote(viewId: string): TemplateResult | "" {
  const names = unpricedOf(viewId);
  if (names.length === 0) return "";
  return html`<p class="online-now" role="alert">
    ${badge("unpaid", "Not sold")}<span>Correct the price of ${joinNames(names)}: it is no number.</span>
  </p>`;
}

/** What holds, whatever was typed since. */
function guestsNow(view: Record<string, unknown>, settings: Record<string, unknown>): TemplateResult {
  // The time is read on each draw, and the clock of the section redraws once a minute, so the
  // badge changes without a tap.
  const { isOpen, says } = openNow(view, settings, currentTime());
  const way = hasOrderLink(view)
    ? "Guests with the link have this menu."
    : "This menu has no link yet: generate one for your guests.";
  return html`<p class="online-now">${badge(isOpen ? "paid" : "off", says)}<span>${way}</span></p>`;
}
