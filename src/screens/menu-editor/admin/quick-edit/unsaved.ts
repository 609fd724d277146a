import { messageOf } from "../../../../base/text";
import { SECOND } from "../../../../base/time";
import { NO_ANSWER } from "../../../../services/cloud/client";
import {
  beginAgain,
  isFirestoreDocSizeExceededError,
  MaybeSavedError,
} from "../../../../services/menu/edit-menu";
import { findStoredCard } from "../../../../services/menu/edits/card-entry";
import { isOutOfStock, renameStockMark } from "../../../../services/menu/out-of-stock";
import { type CardPatch, patchedForm, withCardPatch } from "../../../../services/menu/rules/cards/save-card";
import { cardFormOf, checkCard, NEW_SUBMENU } from "../../../../services/menu/rules/editing/card-form";
import { showToast } from "../../../../ui/overlays/toast";
import { guardEntry } from "../../../../ui/overlays/unsaved";
import { getState, redraw } from "../../state";
import { cardDeleted } from "../forms/edited";
import { changeMenu } from "../save";
import { adminModeEnded, getOpenCard } from "../state";

/**
 * Changes on the spot, which save themselves once somebody pauses. A change that the cloud did not take stays, and is tried
 * again as long as its card is there; so is one that it did not answer, before what was typed since.
 */

export interface Spot {
  viewId: string;
  page: string;
  id: string;
}

interface Edits {
  spot: Spot;
  /** The same at each try, as a new submenu can be called by it. */
  madeAt: number;
  /** As it stands in the fields. */
  typed: CardPatch;
  /** In their order. The first may be on its way. */
  queue: CardPatch[];
  /** What cannot be saved as it is, and why. */
  held: CardPatch;
  problem: string;
  timer?: ReturnType<typeof setTimeout> | undefined;
  isSending: boolean;
  /** The cloud may have taken the first one. */
  isInDoubt: boolean;
  status: Status;
}

export interface Status {
  kind: "pending" | "saved" | "error";
  text: string;
}

const PAUSE = 650;
/** "1" can be the beginning of "12.50", and tills would sell at it. Whoever leaves the field has finished. */
const PAUSE_IN_PRICE = 3 * SECOND;
const isPriceBegun = ({ price = "", levels: { price1 = "", price2 = "", price3 = "" } = {} }: CardPatch) =>
  [price, price1, price2, price3].some((text) => /\d/.test(text) && !/\d[.,]\d\d\s*$/.test(text));
const TRY_AGAIN_AFTER = 5 * SECOND;
const NOTHING: Status = { kind: "pending", text: "" };

const all = new Map<string, Edits>();
const keyOf = ({ viewId, page, id }: Spot) => JSON.stringify([viewId, page, id]);

function editsOf(spot: Spot): Edits {
  const known = all.get(keyOf(spot));
  if (known) return known;
  const made: Edits = {
    spot,
    madeAt: Date.now(),
    typed: {},
    queue: [],
    held: {},
    problem: "",
    isSending: false,
    isInDoubt: false,
    status: NOTHING,
  };
  all.set(keyOf(spot), made);
  return made;
}

export const typedOf = (spot: Spot): CardPatch => all.get(keyOf(spot))?.typed ?? {};
export const statusOf = (spot: Spot): Status => all.get(keyOf(spot))?.status ?? NOTHING;

const isHeld = ({ held }: Edits) => Object.keys(held).length > 0;
/** What cannot be saved as it is waits for somebody to mend it, which needs the card. */
const isUnsaved = (edits: Edits) =>
  edits.queue.length > 0 || (isHeld(edits) && findCard(edits.spot) !== undefined);

guardEntry(() => [...all.values()].some(isUnsaved));

/** What a field shows, before it is a change. */
export function note(spot: Spot, patch: CardPatch): void {
  const edits = editsOf(spot);
  edits.typed = merge(edits.typed, patch);
}

export function changeOnSpot(spot: Spot, patch: CardPatch): void {
  note(spot, patch);
  const edits = editsOf(spot);
  const { sound, held, problem } = sift(spot, merge(edits.held, patch));
  Object.assign(edits, { held, problem });
  if (Object.keys(sound).length > 0) {
    // what is on its way, or may have arrived, goes as it is: else nobody would take it back
    const last = edits.queue.length > (edits.isSending || edits.isInDoubt ? 1 : 0) ? edits.queue.pop()! : {};
    edits.queue.push(merge(last, sound));
    clearTimeout(edits.timer);
    edits.timer = setTimeout(() => send(edits), isPriceBegun(patch) ? PAUSE_IN_PRICE : PAUSE);
  }
  const last = edits.queue.at(-1);
  tell(edits, last ? { kind: "pending", text: saysOf(last).pending } : NOTHING);
}

const SAYS = { pending: "saving…", saved: "saved", failed: "error" };
const SAYS_OF_SUBMENU = {
  pending: "creating submenu…",
  saved: "submenu created",
  failed: "create failed",
};
const saysOf = ({ target }: CardPatch) => (target === NEW_SUBMENU ? SAYS_OF_SUBMENU : SAYS);

/** Whoever leaves a field has finished with it. */
export function saveNow(spot: Spot): void {
  const edits = all.get(keyOf(spot));
  if (edits?.timer) void send(edits);
  else if (edits) settle(edits);
}

/** Once all is saved and no field is being typed in, they show the card as it is: "7,5" has become "7.50". */
function settle(edits: Edits): void {
  if (isUnsaved(edits) || document.activeElement?.closest(".card-quick-edit")) return;
  edits.typed = {};
  redraw();
}

const saveAll = () => {
  for (const edits of all.values()) if (edits.timer) void send(edits);
};
adminModeEnded.listen(saveAll);
adminModeEnded.listen(() => [...all.values()].filter(isHeld).forEach(giveUpHeld));
document.addEventListener("visibilitychange", () => document.hidden && saveAll());

/** Nobody can mend it any more, and the page must not ask about it for ever. */
function giveUpHeld(edits: Edits): void {
  const card = findCard(edits.spot);
  if (card)
    showToast(`❌ ${cardFormOf(card, "card").title} stays as it was: ${edits.problem}`, "error", {
      ttlMs: 6_500,
    });
  Object.assign(edits, { held: {}, problem: "" });
  if (edits.queue.length === 0) all.delete(keyOf(edits.spot));
}

// what was typed into it goes with it, or the page would ask about it for ever
cardDeleted.listen(({ viewId, page = "", id }) => {
  const key = keyOf({ viewId, page, id });
  clearTimeout(all.get(key)?.timer);
  all.delete(key);
});

function merge(one: CardPatch, other: CardPatch): CardPatch {
  const levels = { ...one.levels, ...other.levels };
  return { ...one, ...other, ...(Object.keys(levels).length > 0 && { levels }) };
}

/** Each problem of a form, with what somebody may just have changed to get it. */
const CAUSES: Record<string, readonly (keyof CardPatch)[]> = {
  title: ["title"],
  price: ["price"],
  imageUrl: ["imageUrl"],
  target: ["behavior", "nextAction"],
  choiceKey: ["choiceKey"],
  price1: ["levels"],
  price2: ["levels"],
  price3: ["levels"],
};

/** A dish that opens nothing could not be ordered, so what it does and where that leads are saved together. */
function sift(spot: Spot, patch: CardPatch): Pick<Edits, "held" | "problem"> & { sound: CardPatch } {
  const card = findCard(spot);
  if (!card) return { sound: patch, held: {}, problem: "" };
  const form = patchedForm(cardFormOf(card, "card"), merge(typedOf(spot), patch));
  const problems = Object.entries(checkCard(form, "card")).filter(
    ([field]) => patch.target !== "" || field !== "target",
  );
  const sound: CardPatch = { ...patch };
  const held: CardPatch = {};
  let problem = "";
  for (const [field, says] of problems) {
    for (const cause of CAUSES[field] ?? []) {
      if (!(cause in sound)) continue;
      Object.assign(held, { [cause]: sound[cause] });
      delete sound[cause];
      problem ||= says;
    }
  }
  return { sound, held, problem };
}

const findCard = (spot: Spot) => findStoredCard(spot.viewId, spot);

/** Marks go by names. A name that is half typed is none, so that of a dish that has run out waits for its field to be left. */
export function isSoldOut(spot: Spot): boolean {
  const card = findCard(spot);
  return (
    card !== undefined && isOutOfStock({ kind: "item", id: card.id, title: cardFormOf(card, "card").title })
  );
}

async function send(edits: Edits): Promise<void> {
  clearTimeout(edits.timer);
  edits.timer = undefined;
  if (edits.isSending) return;
  edits.isSending = true;
  const { spot } = edits;
  let patch: CardPatch = {};
  try {
    while (edits.queue[0] && !edits.timer) {
      patch = edits.queue[0];
      await save(edits, patch);
      edits.queue.shift();
      edits.isInDoubt = false;
    }
    if (edits.queue.length === 0) {
      tell(edits, { kind: "saved", text: saysOf(patch).saved });
      settle(edits);
    }
  } catch (error) {
    console.warn("[QUICK-EDIT] save failed", spot.id, error);
    const isGone = error === GONE;
    // what may have arrived once still may, however the next try fails
    edits.isInDoubt = !isGone && (edits.isInDoubt || error instanceof MaybeSavedError);
    if (isGone) edits.queue = [];
    else edits.timer ??= setTimeout(() => send(edits), TRY_AGAIN_AFTER);
    const reason = messageOf(error) === NO_ANSWER ? "The cloud does not answer." : messageOf(error);
    const says = `${reason}${isGone ? "" : " It is tried again."}`;
    // once, for who has gone on to something else
    if (edits.status.kind !== "error" && !isOpen(spot))
      showToast(`❌ A change of the menu is not saved: ${says}`, "error", { ttlMs: 6_500 });
    else if (edits.status.kind !== "error" && !edits.isInDoubt && patch.target === NEW_SUBMENU)
      showToast("❌ Failed to create submenu", "error", { ttlMs: 2_600, place: "centre" });
    const { failed } = edits.isInDoubt ? SAYS : saysOf(patch);
    tell(edits, { kind: "error", text: `${failed}: ${says}` });
  }
  edits.isSending = false;
}

const isOpen = ({ id }: Spot) => getState().isAdminMode && getOpenCard()?.card.id === id;

const GONE = new Error("Somebody has deleted this card.");

async function save({ spot, madeAt }: Edits, patch: CardPatch): Promise<void> {
  const { viewId, page, id } = spot;
  const before = findCard(spot);
  if (!before) throw GONE;
  const from = cardFormOf(before, "card").title;
  const to = patch.title?.trim() ?? from;
  if (from !== "" && from !== to) await renameStockMark({ kind: "item", from, to });
  const change = (menu: Parameters<Parameters<typeof changeMenu>[0]>[0]) =>
    withCardPatch(menu, { page, id, madeAt }, patch);
  await beginAgain(async () => {
    if (!findCard(spot)) throw GONE;
    return changeMenu(change, { viewId }).catch((error) => {
      if (!isFirestoreDocSizeExceededError(error)) throw error;
      return changeMenu(change, { viewId, to: "own" });
    });
  }, "Somebody else is changing this menu.");
  if (patch.target === NEW_SUBMENU)
    showToast(`✅ Submenu created: ${patch.newSubmenu?.trim()}`, "success", { place: "centre" });
}

function tell(edits: Edits, status: Status): void {
  edits.status = edits.problem === "" ? status : { kind: "error", text: `error: ${edits.problem}` };
  redraw();
}
