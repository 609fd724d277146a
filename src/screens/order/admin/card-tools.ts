import { html, nothing, type TemplateResult } from "lit-html";
import { isCardView } from "../../../services/menu/place";
import { editingSign } from "../../../ui/editing-signs";
import { sign } from "../../../ui/signs";
import { type CardOnScreen, cardTools } from "../menu/tools";
import { getState } from "../state";
import { isTicked, tick } from "./copies/copies";
import { deleteCard } from "./delete/card";
import { getSelectedItem, itemOf, selectItem } from "./state";

/** What stands on each card in Admin Mode. */

interface CardTool {
  /** Which cards have it. */
  isFor(card: CardOnScreen): boolean;
  title(card: CardOnScreen): string;
  /** Without one it is a box to tick. */
  sign?: TemplateResult;
  /** For a box, whether it is ticked. */
  isOn?(card: CardOnScreen): boolean;
  onTap(card: CardOnScreen): unknown;
}

/** An option has the id of its group, and so has an add-on; a dish or category has none. */
const isDish = ({ group }: CardOnScreen) => group === undefined;

const isQuick = () => !isCardView(getState().viewId);

const CARD_TOOLS: Record<"copy" | "edit" | "delete", CardTool> = {
  copy: {
    isFor: (card) => itemOf(card) !== undefined && isQuick(),
    title: () => "Select for copy",
    isOn: ({ id, group = id }) => isTicked(group),
    onTap: ({ id, group = id }) => tick(group),
  },
  edit: {
    isFor: () => true,
    title: (card) => (itemOf(card) ? "Edit item" : "Edit customization group"),
    sign: sign("pencil"),
    async onTap(card) {
      const item = itemOf(card);
      if (item) selectItem(item.id);
      if (!isQuick()) (await import("./forms/card")).editCard(card);
      else if (item) (await import("./forms/item")).editItem(item.id);
      else (await import("./forms/group")).editGroup(card.group!);
    },
  },
  delete: {
    isFor: () => true,
    title: (card) => (itemOf(card) ? "Delete item" : "Delete this option"),
    sign: sign("trash"),
    async onTap(card) {
      if (isDish(card)) selectItem(card.id);
      if (isQuick()) await deleteCard(card);
      else await (await import("./delete/stored-card")).deleteStoredCard(card);
    },
  },
};

/** Parts of the menu's height. In a lower cell the tools stand beside the name; a higher one has room for the picture. */
const LOW = 0.08;
const HIGH = 0.15;

const ORDER = [CARD_TOOLS.copy, CARD_TOOLS.edit, CARD_TOOLS.delete];

export function startCardTools(): void {
  cardTools.fill((card) => {
    const isSelected = getSelectedItem()?.id === (card.group ?? card.id);
    const own = ORDER.filter((tool) => tool.isFor(card));
    const ticked = own.map((tool) => tool.isOn?.(card) === true);
    const isLow = card.height < LOW;
    const marks = [
      isLow && "low",
      card.height > HIGH && "high",
      card.isInCorner && "in-corner",
      card.isChosen && "open",
      isSelected && "level-selected",
    ];
    const look = ["card-tools", ...marks.filter(Boolean)].join(" ");
    return {
      mark: JSON.stringify([look, ticked, card.place]),
      view: () => html`<span class=${look} style="grid-area:${card.place}">
        <span class="card-grip">${editingSign("grip")}</span>
        <span class="card-admin-buttons">${own.map((tool, at) => handle(tool, card, ticked[at]!))}</span>
      </span>`,
    };
  });
}

function handle(tool: CardTool, card: CardOnScreen, isTicked: boolean): TemplateResult {
  return html`<button
    type="button"
    class=${tool.sign ? nothing : "copy-box"}
    title=${tool.title(card)}
    aria-label="${tool.title(card)}: ${card.title}"
    aria-pressed=${tool.isOn ? String(isTicked) : nothing}
    @click=${() => tool.onTap(card)}
  >${tool.sign ?? (isTicked ? sign("check") : nothing)}</button>`;
}
