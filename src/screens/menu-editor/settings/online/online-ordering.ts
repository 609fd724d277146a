import { html, type TemplateResult } from "lit-html";
import { currentTime } from "../../../../base/clock";
import { isWebAddress, messageOf, readFlag, textOf } from "../../../../base/text";
import { MINUTE } from "../../../../base/time";
import { saveKioskHours } from "../../../../services/channels/kiosks";
import { saveOnlineMenu } from "../../../../services/channels/online-ordering";
import { hasOrderLink, readOnlineMenu } from "../../../../services/channels/rules/online-order";
import { openNow } from "../../../../services/channels/rules/open-now";
import { WEEK_DAYS, type WeeklySchedule } from "../../../../services/channels/rules/opening-hours";
import { awaitWrites, UnsentWrite } from "../../../../services/cloud/branch";
import { saveBranchSettings } from "../../../../services/cloud/branch-settings";
import { badge } from "../../../../ui/content/badge";
import { rowsNote } from "../../../../ui/content/rows";
import { checkBox } from "../../../../ui/controls/choices";
import { selectField, textField } from "../../../../ui/controls/field";
import { changedFields, createForm } from "../form";
import { menuOnScreen } from "../menu-on-screen";
import { openingHours } from "../opening-hours";
import type { OpenSection } from "../section";
import { kioskViewOf, onlineViewOptions, viewChoice } from "../view-options";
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
  const menu = menuOnScreen(branch, {
    forget() {
      form.forget();
      link.forget();
    },
    hearNews: redraw,
  });
  const { place } = menu;
  const link = orderLink({ place, steps, redraw, enable: () => saveShown(stored()!, menu.view()!) });
  const delivery = orderOut({ settings, steps, form, save: () => save() });
  // the restaurant opens and closes while this is on screen
  const clock = setInterval(redraw, MINUTE);

  /** A step like all others: a link that is being made would come out with the name of another menu. */
  const chooseView = (chosen: string) =>
    steps.run("view", () => {
      form.forget();
      return form.save({
        name: "The view for online orders and its settings",
        done: "✅ Online ordering view saved.",
        saved: "View changed. Generate a new link for this view.",
        write: () => saveBranchSettings(branch, { onlineOrderViewId: chosen }),
      });
    });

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

  const saveShown = (known: Record<string, unknown>, before: Record<string, unknown>) => {
    const values = valuesOf(known, before);
    return saveOnlineMenu(place(), before, { hours: hoursOf(values), paymentLink: values.paymentLink });
  };

  const save = () =>
    steps.run("save", async () => {
      const [known, before, { viewId }] = [stored(), menu.view(), place()];
      if (!known || !before) return;
      const refusal = await delivery.whyNotSaved(valuesOf(known, before));
      if (refusal !== undefined) {
        form.say(refusal, "failed");
        return;
      }
      // the cloud may have taken its time: what was typed meanwhile is saved, too
      const values = valuesOf(known, before);
      if (values.paymentLink.trim() !== "" && !isWebAddress(values.paymentLink.trim())) {
        form.say("The payment link must be a web address that begins with https://.", "failed");
        return;
      }
      const wanted = {
        onlineOrderViewId: viewId,
        thirdPartyViewId: delivery.thirdPartyView(),
        orderOutMenuId: values.menuId,
        onlineOrderDeliveryEnabled: values.hasDelivery,
        deliveryRestaurantAddress: values.address.trim(),
        orderOutPosRestaurantId: values.posId,
        ...(isForKiosks && { kioskViewId: kioskViewOf(views(), known) }),
      };
      const kiosks = isForKiosks ? new Set([viewId, wanted.kioskViewId!]) : [];
      let links: string[] = [];
      await form.save({
        name: "The online ordering settings",
        done: () => ["✅ Online ordering settings saved.", ...links].join("\n"),
        async write() {
          try {
            await awaitWrites([
              saveShown(known, before),
              saveBranchSettings(branch, changedFields(known, wanted)),
              ...[...kiosks].map((id) => saveKioskHours({ branch, viewId: id }, hoursOf(values))),
            ]);
          } catch (error) {
            if (error instanceof UnsentWrite && delivery.hasKey()) {
              error.message += " The OrderOut API key was not sent: save once more then.";
            }
            throw error;
          }
          const keyFailure = await delivery.sendKey().then(
            () => undefined,
            (error) => `⚠ The OrderOut API key was not saved: ${messageOf(error)}`,
          );
          links = [...(keyFailure ? [keyFailure] : []), ...(await link.ensure())];
        },
      });
      void delivery.readStatus();
    });

  const columns = (known: Record<string, unknown>): TemplateResult => {
    // when another device chooses one, what is under way here ends first: it would save the hours of one menu for the other
    const isAtWork = ["save", "link", "domain"].some(steps.isRunning);
    const chosen = isAtWork ? place().viewId : choice.current(views(), known, "main");
    menu.show(chosen);
    const view = menu.view();
    const picker = selectField({
      label: "View:",
      name: "onlineOrderViewSelect",
      value: chosen,
      options: onlineViewOptions(views(), chosen),
      hint: "Note: Online Order works by View ID. If you switch the view, save settings and regenerate link or re-bind domain.",
      onInput: (next) => void chooseView(next),
    });
    if (!view) return html`<div>${picker}${menu.note()}</div><div></div>`;
    const values = valuesOf(known, view);
    const kioskViewId = kioskViewOf(views(), known);
    const kioskView = views()?.find(({ id }) => id === kioskViewId)?.name ?? kioskViewId;
    return html`<div>
        ${picker}
        <h3>Weekly schedule</h3>
        <div id="onlineOrderWeeklyScheduleRows">
          ${openingHours(values, (day, typed) => form.type({ [day]: { ...form.values(values)[day], ...typed } }))}
        </div>
        <p class="setting-note">Set each day for online orders. Turn on Closed to stop orders for that day.</p>
      </div>
      <div>
        ${guestsNow(view, known)}
        ${textField({
          label: "Stripe Checkout (Card):",
          name: "onlineOrderPaymentLink",
          placeholder: "https://pay.example.com/your-restaurant",
          hint: "Where guests pay by card. Without it they pay when they fetch their order.",
          value: values.paymentLink,
          onInput: (paymentLink) => form.type({ paymentLink }),
        })}
        ${checkBox({
          id: "onlineApplyForKioskToggle",
          label: "Apply for Kiosk",
          hint: `Save also replaces the hours of the kiosks (${kioskView}) by these.`,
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
      // first: it says whose document that is
      const hours = columns(known);
      const view = menu.view();
      return html`<div class="setting-body setting-columns">
        ${hours}
        <div class="online-links">${link.content(view)}</div>
        ${view ? delivery.content(valuesOf(known, view)) : ""}
      </div>`;
    },
    end() {
      menu.end();
      clearInterval(clock);
    },
  };
};

/** What holds, whatever was typed since. */
function guestsNow(view: Record<string, unknown>, settings: Record<string, unknown>): TemplateResult {
  const { isOpen, says } = openNow(view, settings, currentTime());
  const way = hasOrderLink(view)
    ? "Guests with the link have this menu."
    : "This menu has no link yet: generate one for your guests.";
  return html`<p class="online-now">${badge(isOpen ? "paid" : "off", says)}<span>${way}</span></p>`;
}
