/*
 * Replays scripted sessions at a till and compares what the screen and the cart show at the end. A
 * case from the JSON file builds a till on one menu, marks names as sold out, fills the cart and
 * runs its taps in order. The till holds the picks, the lines and the index of the edited line,
 * hands them to the rule functions and stores the answers, so a step starts from what the one
 * before left.
 */
import { expect, test } from "vitest";
import { type OrderLine, readLine } from "../../orders/rules/items/line";
import { lineTexts } from "../../orders/rules/items/line-texts";
import type { QuickCustomization, QuickItem } from "./menu-types";
import cases from "./quick-cases.json";
import {
  choicesOf,
  dropSoldOut,
  endEdit,
  findMissing,
  firstPicks,
  keepPicks,
  type QuickMenu,
  type QuickPicks,
  type QuickTap,
  tapCard,
} from "./quick-choices";
import { changeLine, newLine, openLine, takeOff } from "./quick-line";
import { indexQuickMenu, levelsOf } from "./quick-tree";

/**
 * Cases: `taps` are items, "group:option" ("-" before it lowers the count), or something else that happens; `takeOff`
 * is the × on the first line. `levels` are what stands on level 1 and below afterwards, "[…]" is chosen.
 */

interface Case {
  name: string;
  menu: string;
  taps: (string | Partial<Happening>)[];
  soldOut?: string[];
  required?: string[];
  lines?: object[];
  levels: string[];
  cart: string[];
  says?: string;
  missing?: string;
}

interface Happening {
  press: string;
  open: number;
  reload: boolean;
  deleted: string;
  soldOut: string;
  price: Record<string, number>;
  takeOff: string;
}

interface Menu {
  items: QuickItem[];
  customizations: QuickCustomization[];
}

/** A till with a quick menu and a cart whose equal lines stay apart. */
class Till {
  menu: QuickMenu;
  picks: QuickPicks;
  lines: OrderLine[] = [];
  /** The line being edited. */
  edited = -1;
  says: string | undefined;
  readonly soldOut = new Set<string>();

  constructor(public records: Menu) {
    this.menu = this.index();
    this.picks = firstPicks(this.menu);
  }

  index(): QuickMenu {
    // Reads the live set at each call, so a name added later counts without a new index.
    const isSoldOut = ({ id, title }: { id: string; title: string }) =>
      this.soldOut.has(id) || this.soldOut.has(title);
    this.menu = { ...indexQuickMenu(this.records), isSoldOut };
    return this.menu;
  }

  tap(card: string): void {
    const [id = "", option] = card.replace(/^-/, "").split(":");
    this.take(tapCard(this.menu, this.picks, { id, option, ...(card.startsWith("-") && { takes: "one" }) }));
  }

  take({ picks, does, soldOut }: QuickTap): void {
    if (soldOut !== undefined) this.says = `Out of stock: ${soldOut}`;
    const line = this.lines[this.edited];
    // `push` answers the new length, so minus one is the index of the line just sold, which
    // further taps then change.
    if (does === "add") this.edited = this.lines.push(newLine(this.menu, picks)!) - 1;
    if (does === "change") this.lines[this.edited] = changeLine(this.menu, line!, this.picks, picks);
    if (does === "end") this.edited = -1;
    // Assigned last, because `changeLine` above needs the picks from before the tap as well as the
    // new ones.
    this.picks = picks;
  }

  open(index: number): void {
    const picks = openLine(this.menu, this.lines[index]!, this.picks.path[0] ?? "");
    this.edited = picks ? index : -1;
    this.picks = picks ?? endEdit(this.menu, this.picks);
  }

  endEdit(): void {
    this.picks = endEdit(this.menu, this.picks);
    this.edited = -1;
  }

  reload(): void {
    const { edit } = this.picks;
    if (edit) this.open(this.edited);
    else this.picks = keepPicks(this.menu, this.picks);
    // Puts back the edit from before the reload, so that `isOpened` keeps its value for a line
    // that was just sold.
    if (edit && this.picks.edit) this.picks = { ...this.picks, edit };
  }

  sellOut(name: string): void {
    this.soldOut.add(name);
    const { picks, soldOut } = dropSoldOut(this.menu, this.picks);
    // With two names gone, `take` runs twice with the same picks, and the second name is the one
    // left in `says`.
    for (const gone of soldOut) this.take({ picks, soldOut: gone, ...(picks.edit && { does: "change" }) });
  }

  /**
   * The steps run in this order, whatever the order in the case: `open` still sees the menu from
   * before a deletion or a new price, while selling out and reloading see the rebuilt one.
   */
  happen({ press, open, reload, deleted, soldOut, price, takeOff: taken }: Partial<Happening>): void {
    const { items, customizations } = this.records;
    if (press) this.endEdit();
    if (open !== undefined) this.open(open);
    if (deleted) this.records = { items: items.filter(({ id }) => id !== deleted), customizations };
    if (price) {
      const priced = <Priced extends { price?: number }>(thing: Priced, name: string): Priced =>
        name in price ? { ...thing, price: price[name]! } : thing;
      // Makes new records, since the menu objects are shared between cases and a changed price
      // must not leak into the next one.
      this.records = {
        items: items.map((item) => priced(item, item.id)),
        customizations: customizations.map((group) => ({
          ...group,
          options: group.options!.map((option) => priced(option, option.label)),
        })),
      };
    }
    this.index();
    if (soldOut) this.sellOut(soldOut);
    if (reload) this.reload();
    if (taken) {
      const [line] = this.lines;
      const entry = line!.path.find(({ label }) => label === taken)!;
      this.lines[0] = takeOff(this.menu, line!, entry, "");
      // The picks may still hold what was just taken off, so they are read again from the line
      // being edited.
      this.reload();
    }
  }

  levels(): string[] {
    const mark = (text: string, isChosen: boolean) => (isChosen ? `[${text}]` : text);
    const shown = levelsOf(this.menu, this.picks.path).map(({ items, groups }) =>
      [
        ...items.map(({ id }) => mark(id, this.picks.path.includes(id))),
        ...groups.flatMap((group) => {
          const chosen = new Map(choicesOf(this.picks, group.id).map(({ id, count }) => [id, count]));
          // An add-on lists just its chosen measure; with none chosen its title stands unmarked.
          const options = group.addOn ? group.options.filter(({ id }) => chosen.has(id)) : group.options;
          if (options.length === 0) return group.title;
          return options.map(({ id, label }) => {
            const count = chosen.get(id) ?? 0;
            return mark(count > 1 ? `${label} x${count}` : label, count > 0);
          });
        }),
      ].join(", "),
    );
    // Cuts empty levels at the end but keeps those between: "a", "", "b", "" gives index 2 and
    // keeps three. With nothing shown, -1 + 1 keeps none.
    return shown.slice(0, shown.findLastIndex((level) => level !== "") + 1);
  }

  cart(): string[] {
    return this.lines.map(
      (line) =>
        `${line.unitPrice.toFixed(2)} ${lineTexts(line)
          .map(({ text }) => text)
          .join(", ")}`,
    );
  }
}

const menus = Object.fromEntries(
  Object.entries(cases.menus).map(([name, { items, groups }]) => [
    name,
    { items, customizations: groups } as unknown as Menu,
  ]),
);

test.each(cases.cases as Case[])(
  "$name",
  ({ menu, taps, soldOut = [], lines = [], required, ...expected }) => {
    // Built before the names are marked, so the first category opens as if nothing were sold out.
    const till = new Till(menus[menu]!);
    for (const name of soldOut) till.soldOut.add(name);
    till.lines = lines.map((line) => {
      const { stored, ...read } = readLine(line);
      return read;
    });
    for (const tap of taps) {
      if (typeof tap === "string") till.tap(tap);
      else till.happen(tap);
    }
    const { levels, cart, says, missing } = expected;
    expect({ levels: till.levels(), cart: till.cart(), says: till.says }).toEqual({ levels, cart, says });
    const found = findMissing(till.menu, till.picks, required ?? []);
    // Only the first finding is compared; a case without `missing` expects none.
    expect(found[0]?.text).toBe(missing);
  },
);
