/*
 * Runs copying and pasting of cards against the browser's own localStorage, with the clipboard
 * replaced by the variable shared. A test copies through keepCopiedCards, then changes shared or
 * the account to choose which source can answer readCopiedCards.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { setAccount } from "../identity/context";
import {
  clearPastedCards,
  countCopiedCards,
  forgetCopiedCards,
  keepCopiedCards,
  readCopiedCards,
} from "./copied-cards";

const META = {
  sourceBranch: "B2",
  sourceViewId: "brunch",
  sourceNavigation: "submenu",
  sourceSubmenuId: "eggs",
} as const;

let shared = "";

beforeEach(async () => {
  localStorage.clear();
  shared = "";
  vi.spyOn(navigator.permissions, "query").mockResolvedValue({ state: "granted" } as PermissionStatus);
  vi.spyOn(navigator.clipboard, "readText").mockImplementation(async () => shared);
  vi.spyOn(navigator.clipboard, "writeText").mockImplementation(async (text) => {
    shared = text;
  });
  logInAs("owner");
});

function logInAs(uid: string): void {
  setAccount({ uid, branch: "B1", branchCodes: ["B1", "B2"], record: {} });
}

/**
 * The length decides where a copy stands: 400,000 characters exceed the small store's limit of
 * 300,000, 10 do not.
 */
const copyOf = (length: number) => ({
  cards: [{ id: "toast", title: "Toast", submenuId: "extras" }],
  submenus: { extras: { id: "extras", cards: [{ id: "egg", description: "x".repeat(length) }] } },
  copiedAt: Date.now(),
});

test.each([
  ["small", 10],
  ["large", 400_000],
])("a %s copy is pasted whole, once, and by nobody else", async (_, length) => {
  const copy = copyOf(length);
  await keepCopiedCards(copy, META);
  expect(countCopiedCards()).toBe(1);
  // Of the large copy the small store gets only a note with empty lists and the count 1, so
  // counting needs no look into the large store.
  expect(localStorage.getItem("cardClipboard")!.length).toBeLessThan(2_000);
  const whole = { ...copy, from: { branch: "B2", viewId: "brunch" } };
  // from this device, then from another browser of the machine
  const text = shared;
  shared = "";
  expect(await readCopiedCards()).toEqual(whole);
  logInAs("somebody else");
  expect(await readCopiedCards()).toBeUndefined();
  logInAs("owner");
  // Once the device's own copy is forgotten, the clipboard is the one source left, and the account
  // named in its text still decides who may paste.
  shared = text;
  await forgetCopiedCards();
  expect(Object.keys(localStorage).filter((key) => /clipboard/i.test(key))).toEqual([]);
  expect(countCopiedCards()).toBe(0);
  expect(await readCopiedCards()).toEqual(whole);
  logInAs("somebody else");
  expect(await readCopiedCards()).toBeUndefined();
  logInAs("owner");
  await clearPastedCards(whole);
  expect(await readCopiedCards()).toBeUndefined();
});

test("a copy that a full device cannot keep is refused, and the one before stays", async () => {
  await keepCopiedCards(copyOf(10), META);
  // Neither the whole record nor the shorter note can be stored, so the error comes before the
  // clipboard is written.
  const put = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  await expect(keepCopiedCards(copyOf(20), META)).rejects.toThrow("storage is full");
  put.mockRestore();
  expect((await readCopiedCards())?.submenus.extras?.cards?.[0]?.description).toHaveLength(10);
});

test("of what others have put into the clipboard only sound cards come along, and none hides a later copy", async () => {
  const cards = [null, { title: "No id" }, { id: "odd", options: "Large" }, { id: "toast", options: null }];
  const submenus = { extras: { cards: [{ id: 7 }, { id: "egg" }] }, broken: "text" };
  // Twice the present time lies far ahead. While the device has no cards the text is read all the
  // same, its time held down to now; once it has some, such a text is passed over.
  shared = JSON.stringify({ _marker: "pos_card_clipboard", _ts: Date.now() * 2, cards, submenus });
  const copied = (await readCopiedCards())!;
  expect(copied.cards).toEqual([{ id: "toast", options: null }]);
  expect(copied.submenus).toEqual({ extras: { id: "extras", cards: [{ id: "egg" }] } });
  expect(copied.copiedAt).toBeLessThanOrEqual(Date.now());
  const ahead = shared;
  await keepCopiedCards(copyOf(10), META);
  shared = ahead;
  expect((await readCopiedCards())?.from.branch).toBe("B2");
});
