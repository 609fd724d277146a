import { normalizeRouteContextId } from "../../../printing/rules/routes";
import type { MenuCard, MenuCategory, MenuSubmenu } from "../menu-types";
import { placeCard } from "../places/card-places";
import { normalizeEntityPlacement } from "../places/placement";
import type { CopiedCards } from "./copies";

/** Of a copied card that stood nowhere: in the corner at the top left. */
const CORNER = { left: 2, right: 54, top: 2, bottom: 74 };

interface Paste {
  /** ISO text. */
  createdAt: string;
  /** Printer routes of the branch, when the cards come from another one. */
  routes?: readonly string[] | undefined;
}

/** Copied cards as they go into a page: where they stood, and without printers that are not there. */
export function beforePaste({ cards, submenus }: CopiedCards, { createdAt, routes }: Paste): CopiedCards {
  const printed = <Card extends MenuCard | MenuCategory>(card: Card): Card => {
    const { extraPrinterRoutes, options } = card as MenuCard;
    if (!routes) return card;
    return {
      ...card,
      ...keepRoutes(extraPrinterRoutes, routes),
      ...(options && {
        options: options.map((option) => ({ ...option, ...keepRoutes(option.extraPrinterRoutes, routes) })),
      }),
    };
  };
  const pages = Object.entries(submenus).map(([id, submenu]): [string, MenuSubmenu] => {
    return [id, { ...submenu, ...(submenu.cards && { cards: submenu.cards.map(printed) }) }];
  });
  return {
    cards: cards.map((card) => {
      // older menus name a cell alone
      const { position = CORNER } = normalizeEntityPlacement<MenuCard | MenuCategory>(card, "position");
      return { ...printed(placeCard(card, position)), createdAt };
    }),
    submenus: Object.fromEntries(pages),
  };
}

function keepRoutes(own: unknown, there: readonly string[]) {
  if (!Array.isArray(own)) return {};
  return { extraPrinterRoutes: own.filter((route) => there.includes(normalizeRouteContextId(route))) };
}
