/*
 * Plays a till in memory, so that taps and events can be replayed and the outcome read as text. A
 * tap becomes a `QuickTap`, and `take` applies it to the cart, the line being edited and the
 * picks. `happen` changes the records or the stock between taps and indexes the menu anew.
 * `edited` is an index into `lines`, or -1 when no line is open, and has to move together with
 * `picks`. `levels` and `cart` read this state without changing it.
 */
import type { OrderLine } from "../../../orders/rules/items/line";
import { lineTexts } from "../../../orders/rules/items/line-texts";
import type { QuickCustomization, QuickItem } from "../menu-types";
import type { StockedThing } from "../stock/out-of-stock";
import {
  choicesOf,
  dropSoldOut,
  endEdit,
  firstPicks,
  type QuickMenu,
  type QuickPicks,
  type QuickTap,
  tapCard,
} from "./quick-choices";
import { changeLine, keepOpen, newLine, openLine, takeOff } from "./quick-line";
import { indexQuickMenu, levelsOf } from "./quick-tree";

/** What else happens between two taps. */
export interface Happening {
  /**
   * Any text but an empty one ends the edit; which text it is makes no difference.
   */
  press: string;
  open: number;
  reload: boolean;
  /**
   * The id of an item or the label of an option.
   */
  deleted: string;
  soldOut: string;
  price: Record<string, number>;
  takeOff: string;
}

export interface Menu {
  items: QuickItem[];
  customizations: QuickCustomization[];
}

/** A till with a quick menu and a cart whose equal lines stay apart. */
export class Till {
  menu: QuickMenu;
  picks: QuickPicks;
  lines: OrderLine[] = [];
  /** In which category each line was sold, by its id. */
  readonly categories = new Map<string, string>();
  /** The line being edited. */
  edited = -1;
  /**
   * The last message stays until another replaces it; a tap that says nothing does not clear it.
   */
  says: string | undefined;
  readonly soldOut = new Set<string>();

  constructor(public records: Menu) {
    this.menu = this.index();
    this.picks = firstPicks(this.menu);
  }

  index(): QuickMenu {
    // Asks the live set at each call, so a name added by `sellOut` counts without indexing again.
    const isSoldOut = ({ id, title, prep = "" }: StockedThing) =>
      [id, title, prep].some((name) => this.soldOut.has(name));
    this.menu = { ...indexQuickMenu(this.records), isSoldOut };
    return this.menu;
  }

  tap(card: string): void {
    // "-cola:large" gives the id "cola", the option "large" and takes one away; without a colon
    // there is no option.
    const [id = "", option] = card.replace(/^-/, "").split(":");
    this.take(tapCard(this.menu, this.picks, { id, option, ...(card.startsWith("-") && { takes: "one" }) }));
  }

  /**
   * Of several messages the last one set wins: sold out before needs, needs before `says`.
   */
  take({ picks, does, soldOut, needs, says }: QuickTap): void {
    if (says) this.says = says;
    if (needs) this.says = needs.title;
    if (soldOut !== undefined) this.says = `Out of stock: ${soldOut}`;
    const line = this.lines[this.edited];
    if (does === "add") {
      const sold = newLine(this.menu, picks)!;
      // `push` returns the new length, so one less is the index of the line just added, which is
      // now the one being edited.
      this.edited = this.lines.push(sold) - 1;
      this.categories.set(sold.lineId, picks.path[0]!);
    }
    // Needs the picks from before and after the tap, so it has to run before `this.picks` is
    // replaced.
    if (does === "change") this.lines[this.edited] = changeLine(this.menu, line!, this.picks, picks);
    if (does === "end") this.edited = -1;
    this.picks = picks;
  }

  open(index: number): void {
    const line = this.lines[index]!;
    const picks = openLine(this.menu, line, this.categories.get(line.lineId) ?? this.picks.path[0] ?? "");
    // A line that yields no picks cannot be edited: the index goes back to -1 and the current edit
    // is ended.
    this.edited = picks ? index : -1;
    this.picks = picks ?? endEdit(this.menu, this.picks);
  }

  endEdit(): void {
    this.picks = endEdit(this.menu, this.picks);
    this.edited = -1;
  }

  reload(): void {
    this.picks = keepOpen(this.menu, this.picks, this.lines[this.edited]);
    if (!this.picks.edit) this.edited = -1;
  }

  sellOut(name: string): void {
    this.soldOut.add(name);
    const { picks, soldOut } = dropSoldOut(this.menu, this.picks);
    // Every round passes the same picks: the first moves an open line from the old ones to these,
    // and `says` ends on the last name. With nothing dropped, the picks stay as they were.
    for (const gone of soldOut) this.take({ picks, soldOut: gone, ...(picks.edit && { does: "change" }) });
  }

  happen({ press, open, reload, deleted, soldOut, price, takeOff: taken }: Partial<Happening>): void {
    const { items, customizations } = this.records;
    if (press) this.endEdit();
    if (open !== undefined) this.open(open);
    if (deleted) {
      this.records = {
        items: items.filter(({ id }) => id !== deleted),
        customizations: customizations.map((group) => ({
          ...group,
          options: group.options!.filter(({ label }) => label !== deleted),
        })),
      };
    }
    if (price) {
      // Asks whether the name is there, not whether the price is truthy, so a price of 0 is set
      // too.
      const priced = <Priced extends { price?: number }>(thing: Priced, name: string): Priced =>
        name in price ? { ...thing, price: price[name]! } : thing;
      this.records = {
        items: items.map((item) => priced(item, item.id)),
        customizations: customizations.map((group) => ({
          ...group,
          options: group.options!.map((option) => priced(option, option.label)),
        })),
      };
    }
    // Has to follow the changes to the records and precede the steps below, which read the new
    // index.
    this.index();
    if (soldOut) this.sellOut(soldOut);
    if (reload) this.reload();
    if (taken) {
      // Works on the first line of the cart, so there has to be one.
      const [line] = this.lines;
      const entry = line!.path.find(({ label }) => label === taken)!;
      this.lines[0] = takeOff(this.menu, line!, entry, "");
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
          const options = group.addOn ? group.options.filter(({ id }) => chosen.has(id)) : group.options;
          if (group.addOn && options.length === 0) return group.title;
          return options.map(({ id, label }) => {
            const count = chosen.get(id) ?? 0;
            return mark(count > 1 ? `${label} x${count}` : label, count > 0);
          });
        }),
      ].join(", "),
    );
    // Cuts empty levels off the end but keeps those in between: "a", "", "b", "" becomes "a", "",
    // "b".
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
