import { html, nothing, render, type TemplateResult } from "lit-html";
import { timedId } from "../../../../base/ids";
import { firstText } from "../../../../base/text";
import { getRestaurantContext } from "../../../../services/identity/context";
import { extraPrinters, listExtraPrinters } from "../../../../services/kitchen-print/extra-printers";
import { followKitchenPrinters } from "../../../../services/kitchen-print/printers";
import {
  type CardSaving,
  findStoredCard,
  hasArrived,
  newestMenu,
  saveCard,
  withPictureOf,
} from "../../../../services/menu/edits/card-entry";
import { brainEvents } from "../../../../services/menu/events";
import { freeChoiceKey } from "../../../../services/menu/rules/cards/copies";
import { findCard } from "../../../../services/menu/rules/cards/parts";
import { type CardEntry, kindOf } from "../../../../services/menu/rules/cards/save-card";
import { newSubmenuOf, targetsOf, withSubmenuName } from "../../../../services/menu/rules/cards/targets";
import {
  type CardErrors,
  type CardForm,
  cardFormOf,
  checkCard,
  copiedForm,
  NEW_SUBMENU,
  newCardForm,
} from "../../../../services/menu/rules/editing/card-form";
import { isSame } from "../../../../services/menu/rules/same";
import { cardFormFields } from "../../../../services/menu/views/card-form/fields";
import { askToLeaveUnanswered } from "../../../../services/menu/views/card-form/unanswered";
import { button } from "../../../../ui/controls/button";
import { form as formElement } from "../../../../ui/controls/field";
import { showToast } from "../../../../ui/overlays/toast";
import { guardEntry } from "../../../../ui/overlays/unsaved";
import { shownPage } from "../../flow/flow";
import { takeMenu } from "../../menu/menu";
import { getState, onDraw, redraw } from "../../state";
import { type CardOnScreen, withOwnChanges } from "../../tools";
import { changeMenu } from "../save";
import { openCard } from "../state";
import { cardDeleted, isEdited, setEdited } from "./edited";
import { type PhotoStatus, photoZone } from "./photo-zone";
import "./panel.css";

/**
 * The form of a card or category, in the place of the cart. It belongs to the page on which it was opened, wherever the person
 * goes meanwhile, and stays as it is until its card is saved.
 */
interface Panel extends CardEntry {
  viewId: string;
  /** As the form began. */
  start: CardForm;
  errors: CardErrors;
  isSaving: boolean;
  saving?: CardSaving | undefined;
  /** What went out when the cloud fell silent. */
  sent?: CardEntry | undefined;
  photo?: PhotoStatus | undefined;
}

let panel: Panel | undefined;

followKitchenPrinters(getRestaurantContext().branch);

const host = document.createElement("aside");
host.id = "addCardPanel";
host.className = "editor-cart card-panel";
document.querySelector("#cartBox")!.after(host);

const guard = guardEntry(
  () => panel !== undefined && (!isSame(panel.form, panel.start) || panel.sent !== undefined),
);

const mayLeave = () => (panel?.sent ? askToLeaveUnanswered() : guard.mayDiscard());

/** On an open form of the same kind it makes a copy: what was typed is kept. */
export async function openAddCardPanel(): Promise<void> {
  const page = shownPage(getState().flow);
  const entry = { page, id: timedId(page === undefined ? "cat" : "card"), madeAt: Date.now() };
  if (panel?.isSaving) return;
  // of one that may be on its way already there must not be two
  if (panel?.sent && !(await mayLeave())) return;
  if (panel && kindOf(panel) === kindOf(entry)) {
    const cards = page === undefined ? [] : (getState().menu?.pages[page]?.cards ?? []);
    const choiceKey = freeChoiceKey(cards, panel.form.choiceKey);
    const form = panel.opened ? { ...copiedForm(panel.form), choiceKey } : panel.form;
    // what was said of the other card, or is still on its way to it, is not about this one
    const fresh = { opened: undefined, sent: undefined, saving: undefined, photo: undefined, errors: {} };
    show({ ...panel, ...entry, viewId: getState().viewId, form, ...fresh });
  } else if (panel?.sent || (await mayLeave())) {
    const form = newCardForm(kindOf(entry));
    show({ ...entry, viewId: getState().viewId, form, start: form, errors: {}, isSaving: false });
  }
}

export async function openEditCardPanel({ card: { id }, page }: CardOnScreen): Promise<void> {
  const { viewId } = getState();
  if (panel?.isSaving || (panel && isEdited({ id, page, viewId })) || !(await mayLeave())) return;
  // with what was just typed on the card itself
  const menu = newestMenu(viewId);
  const card = menu && findCard(withOwnChanges(menu) ?? menu, { page, id });
  if (!card) {
    showToast("Somebody has deleted this card meanwhile.");
    return;
  }
  const form = cardFormOf(card, kindOf({ page }));
  const opened = { card, form };
  show({ page, id, viewId, madeAt: Date.now(), opened, form, start: form, errors: {}, isSaving: false });
}

function show(next: Panel | undefined): void {
  const wasOpen = panel !== undefined;
  panel = next;
  // two forms of one card would be one too many
  if (next) openCard(undefined);
  setEdited(next?.opened && { id: next.id, page: next.page, viewId: next.viewId });
  redraw();
  const focus = () => panel && host.querySelector<HTMLElement>("#addTitle")?.focus();
  requestAnimationFrame(() => {
    // a new form begins at its top
    if (wasOpen) host.querySelector(".card-panel-fields")?.scrollTo({ top: 0 });
    // it would lay out the screen once more before anybody sees the form
    setTimeout(focus);
  });
}

function change(patch: Partial<Panel>): void {
  if (!panel) return;
  panel = { ...panel, ...patch };
  draw();
}

/** Whether it is still about this card: an upload takes its time. */
const isOpen = ({ id }: Panel) => panel?.id === id;

/** What was said of a save that came before the photo no longer holds once it is there. */
function tellPhoto(photo: PhotoStatus | undefined): void {
  const wasEarly = panel?.photo?.isBusy && panel.saving?.end === "refused";
  change({ photo, ...(wasEarly && { saving: undefined }) });
}

/** One that the card has already is no change of its form. */
function takePhoto(imageUrl: string, isLinked: boolean): void {
  if (!panel) return;
  const { start, form, opened } = panel;
  const photo = { imageUrl, usesImage: true };
  const next = { ...form, ...photo };
  if (!isLinked || !opened) change({ form: next });
  else {
    const known = { ...start, ...photo };
    change({
      form: form === start ? known : next,
      start: known,
      opened: { ...opened, form: { ...opened.form, ...photo } },
    });
  }
}

async function save(): Promise<void> {
  if (!panel || panel.isSaving) return;
  const { viewId, opened, sent, photo } = panel;
  const form = withSubmenuName(newestMenu(viewId), panel, panel.form);
  if (photo?.isBusy) {
    change({ saving: { end: "refused", says: "The photo is still on its way. Save once it is there." } });
    return;
  }
  const errors = checkCard(form, kindOf(panel), opened?.form);
  const isSound = Object.keys(errors).length === 0;
  // a second try has the same submenu, whatever others open by then
  change({ errors, isSaving: isSound, saving: undefined, ...(isSound && { form }) });
  if (!isSound) {
    host.querySelector<HTMLElement>("[aria-invalid]")?.focus();
    return;
  }
  const { page, id, madeAt } = panel;
  const entry = { page, id, madeAt, opened, form: await withPictureOf(form) };
  const edit = (change: Parameters<typeof changeMenu>[0]) => changeMenu(change, { viewId });
  const isBack = opened !== undefined && !findStoredCard(viewId, { page, id });
  const saving = await saveCard({ viewId, entry, sent, edit });
  if (saving.end === "saved") close(entry, isBack);
  else change({ isSaving: false, saving, sent: saving.end === "unknown" ? saving.sent : sent });
}

function close(entry: CardEntry, isBack = false): void {
  const thing = kindOf(entry) === "category" ? "Category" : "Card";
  const says = `${thing} ${entry.opened ? "updated" : "added"} successfully.`;
  if (isBack) {
    const back = `${says} Somebody had deleted it meanwhile: it is back on the menu.`;
    showToast(back, "warning", { ttlMs: 6_500, place: "left" });
  } else showToast(says, "success", { ttlMs: 2_200, place: "left" });
  const { target, newSubmenu } = entry.form;
  if (target === NEW_SUBMENU)
    showToast(`✅ Submenu created: ${newSubmenu.trim()}`, "success", { place: "centre" });
  show(undefined);
}

const cancel = async () => {
  if (!panel?.isSaving && (await mayLeave())) show(undefined);
};

// what the cloud did not answer, the menu tells once it comes
brainEvents.listen(() => {
  if (panel?.saving?.end !== "unknown" || !panel.sent || !hasArrived(panel.viewId, panel.sent)) return;
  // what was typed after it is still to be saved
  if (!isSame(panel.form, { ...panel.sent.form, imageUrl: panel.form.imageUrl })) return;
  // others' news waits in Admin Mode, and this is its own
  takeMenu();
  close(panel.sent);
});

cardDeleted.listen((card) => {
  if (isEdited(card)) show(undefined);
});

function draw(): void {
  const isShown = panel !== undefined && getState().isAdminMode;
  host.hidden = !isShown;
  document.body.classList.toggle("card-panel-open", isShown);
  document.querySelector(".card-edited")?.classList.remove("card-edited");
  const { viewId, flow } = getState();
  if (isShown && isEdited({ id: panel!.id, viewId, page: shownPage(flow) }))
    document.querySelector(`[data-card-id="${CSS.escape(panel!.id)}"]`)?.classList.add("card-edited");
  document.querySelector<HTMLElement>("#cartBox")!.inert = isShown;
  render(isShown ? view(panel!) : nothing, host);
}

function view(panel: Panel): TemplateResult {
  const { viewId, page, opened, form, errors, isSaving, saving } = panel;
  const { views } = getState();
  const newest = newestMenu(viewId);
  const thing = kindOf(panel) === "category" ? "Category" : "Card";
  const viewName = views?.find(({ id }) => id === viewId)?.name ?? viewId;
  const submenu = page === undefined ? undefined : newest?.kioskSubmenus[page];
  const place = [viewName, page === undefined ? "" : firstText(submenu?.name, submenu?.title, page)];
  return html`<header>
      <h2>${opened ? "Edit" : "Add"} ${thing}</h2>
      <p dir="auto">${place.filter(Boolean).join(", ")}</p>
    </header>
    ${formElement(
      save,
      html`<div class="card-panel-fields" ?inert=${isSaving}>
          ${cardFormFields({
            form,
            errors,
            kind: kindOf(panel),
            targets: newest ? targetsOf(newest, opened?.form.target ?? "") : [],
            newSubmenu: newSubmenuOf(newest, panel, form),
            set: (patch) => change({ form: { ...panel.form, ...patch }, errors: {} }),
            printers: (chosen, onChange) =>
              extraPrinters(listExtraPrinters(panel.start.routes), chosen, onChange),
            picture: photoZone({
              place: { viewId, page, id: panel.id },
              isLinked: opened !== undefined,
              address: form.usesImage ? (form.imageUrl ?? "") : "",
              status: panel.photo,
              tell: (photo) => isOpen(panel) && tellPhoto(photo),
              take: (imageUrl, isLinked) => isOpen(panel) && takePhoto(imageUrl, isLinked),
            }),
          })}
        </div>
        <footer>
          <p role="alert" class=${saving ? `card-panel-${saving.end}` : nothing}>${sayingOf(saving)}</p>
          ${button({ id: "cancelCardPanelBtn", label: "Cancel", large: true, onTap: cancel })}
          ${button({ id: "saveCardPanelBtn", label: "Save", look: "main", large: true, busy: isSaving })}
        </footer>`,
    )}`;
}

function sayingOf(saving: CardSaving | undefined) {
  if (saving?.end === "refused") return html`<b>Not saved.</b> ${saving.says}`;
  if (saving?.end !== "unknown") return nothing;
  return html`<b>Not known yet</b> whether this was saved: the cloud does not answer. Press Save again in a moment. Nothing is
    saved twice.`;
}

onDraw(draw);
