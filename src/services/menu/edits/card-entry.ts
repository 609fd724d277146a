import { messageOf } from "../../../base/text";
import { NO_ANSWER } from "../../cloud/client";
import {
  beginAgain,
  type editMenu,
  isFirestoreDocSizeExceededError,
  MaybeSavedError,
  moveSubmenusOut,
} from "../edit-menu";
import { getMenuState } from "../menus";
import { renameStockMark } from "../out-of-stock";
import { joinMenu, type Menu } from "../rules/cards/join";
import { linkOf } from "../rules/cards/links";
import { findCard, withoutCard } from "../rules/cards/parts";
import { type CardEntry, suggestedImage, withCardEntry, withoutUnused } from "../rules/cards/save-card";
import { type CardForm, NEW_SUBMENU } from "../rules/editing/card-form";
import type { CardHome, MenuCard, MenuCategory } from "../rules/menu-types";
import { isSame } from "../rules/same";

/**
 * Saves a card as its form has it. There are three ends, and a person has to be able to tell them apart: it is saved; it is
 * not; or nobody knows yet, because the cloud has fallen silent.
 */
export type CardSaving =
  | { end: "saved" }
  /** What may have arrived. It can be older than what was to be saved. */
  | { end: "unknown"; sent: CardEntry }
  | { end: "refused"; says: string };

interface CardSave {
  viewId: string;
  entry: CardEntry;
  /** As it went out before, when nobody knows what became of that. */
  sent?: CardEntry | undefined;
  /** `editMenu()`, or a screen's own way to it. */
  edit: (change: (menu: Menu) => Menu) => ReturnType<typeof editMenu>;
}

export async function saveCard({ viewId, entry, sent, edit }: CardSave): Promise<CardSaving> {
  let going = entry;
  let made = "";
  try {
    if (sent && !isSame(sent, entry)) {
      going = sent;
      await send({ viewId, entry: sent, edit });
      // once it is there for sure, what was typed since is a change of that card
      const card = findStoredCard(viewId, entry);
      going = card ? { ...entry, opened: { card, form: sent.form } } : entry;
      // under another name it would stay beside the one that the card opens now
      if (card && sent.form.target === NEW_SUBMENU) made = linkOf(card, entry.page === undefined);
    }
    await send({ viewId, entry: going, edit }, made);
    return { end: "saved" };
  } catch (error) {
    console.warn("[SAVE CARD]", error);
    if (error instanceof MaybeSavedError) return { end: "unknown", sent: going };
    // this try has not gone out, and of the one before nobody has heard since
    if (sent && messageOf(error) === NO_ANSWER) return { end: "unknown", sent };
    if (isFirestoreDocSizeExceededError(error)) {
      const hasRoom = !isTooLarge(viewId, going) && (await hasMadeRoom(viewId));
      return { end: "refused", says: hasRoom ? MADE_ROOM : TOO_LARGE };
    }
    return { end: "refused", says: `Error saving card: ${messageOf(error)}` };
  }
}

const MADE_ROOM = "Menu was over size. Compacted cache, please save again.";
const TOO_LARGE = "This page is too large. Use smaller pictures, or move cards to another page.";

/** Whether its page would be more than a document holds, also one of its own. */
function isTooLarge(viewId: string, entry: CardEntry): boolean {
  const menu = newestMenu(viewId);
  if (!menu) return false;
  const { kioskMenuData, kioskSubmenus } = withCardEntry(menu, entry);
  const page = entry.page === undefined ? kioskMenuData : kioskSubmenus[entry.page];
  return new Blob([JSON.stringify(page)]).size > LARGEST_DOCUMENT;
}

async function send({ viewId, entry, edit }: CardSave, made = ""): Promise<void> {
  await takeStockMarks(entry);
  const put = (menu: Menu) => {
    const next = withCardEntry(menu, entry);
    return made === "" ? next : withoutUnused(next, made);
  };
  // somebody has deleted it meanwhile: then it goes in as a new one
  await beginAgain(async () => {
    const { page } = entry;
    if (page !== undefined && !newestMenu(viewId)?.kioskSubmenus[page])
      throw new Error(`Submenu not found: ${page}`);
    return edit(put);
  }, "Somebody else is changing this card. Try again in a moment.");
}

/** Takes a card or category out of its menu, or one option out of a choice. What it opens stays in the menu. */
export function removeCard(home: CardHome, edit: CardSave["edit"], option?: string): Promise<void> {
  // older menus change as a whole with it, and somebody may have changed another part of them
  return beginAgain(() => edit((menu) => withoutCard(menu, home, option)));
}

/** What has sold out stays so under its new name: marks go by names. */
async function takeStockMarks({ page, opened, form }: CardEntry): Promise<void> {
  if (!opened) return;
  const names = [
    { from: opened.form.title, to: form.title, kind: page === undefined ? "category" : "item" } as const,
  ];
  const options = form.rows.flatMap(({ id, label: to }) => {
    const from = opened.form.rows.find((row) => row.id === id)?.label;
    return from === undefined ? [] : { from, to, kind: "item" as const };
  });
  for (const { from, to, kind } of [...names, ...options]) {
    const [before, after] = [from.trim(), to.trim()];
    if (before !== "" && after !== "" && before !== after)
      await renameStockMark({ kind, from: before, to: after });
  }
}

/** In bytes, with some room for the names that the cloud stores beside the fields. */
const LARGEST_DOCUMENT = 1_000_000;

async function hasMadeRoom(viewId: string): Promise<boolean> {
  try {
    return await moveSubmenusOut({ viewId });
  } catch (error) {
    console.warn("[SAVE CARD] The menu document stays as it is:", error);
    return false;
  }
}

/** As this device has the view's menu, in one piece. */
export function newestMenu(viewId: string): Menu | undefined {
  const found = getMenuState({ viewId });
  return found && joinMenu({ menustate: { ...found.raw } });
}

/** As this device has it. */
export function findStoredCard(viewId: string, home: CardHome): MenuCard | MenuCategory | undefined {
  const menu = newestMenu(viewId);
  return menu && findCard(menu, home);
}

/** Whether the menu has all of it. News of the menu tells what the cloud did not. */
export function hasArrived(viewId: string, entry: CardEntry): boolean {
  const menu = newestMenu(viewId);
  return (
    menu !== undefined && findCard(menu, entry) !== undefined && isSame(withCardEntry(menu, entry), menu)
  );
}

/** With a picture that is called like the dish, if there is one. */
export async function withPictureOf(form: CardForm): Promise<CardForm> {
  if (!form.usesImage || form.imageUrl !== undefined) return form;
  const address = suggestedImage(form.title);
  return { ...form, imageUrl: (await isPicture(address)) ? address : "" };
}

function isPicture(address: string): Promise<boolean> {
  const picture = new Image();
  picture.src = address;
  const late = new Promise<boolean>((answer) => setTimeout(answer, 1_500, false));
  return Promise.race([
    late,
    picture.decode().then(
      () => true,
      () => false,
    ),
  ]);
}
