import { joinNames } from "../../../../base/text";
import { type Leads, NO_LEADS } from "../../../../services/menu/rules/cards/doubles";

/** By that people tell submenus of one name apart. */
export function whatLeads({ categories, cards }: Leads = NO_LEADS): string {
  const all = [...new Set([...categories, ...cards])];
  return all.length > 0 ? `Opened by ${joinNames(all)}.` : "Nothing opens it.";
}
