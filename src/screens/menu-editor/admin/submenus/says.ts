import { type Leads, NO_LEADS } from "../../../../services/menu/rules/cards/doubles";

/** By that people tell submenus of one name apart. */
export function whatLeads({ categories, cards }: Leads = NO_LEADS): string {
  const all = [...categories, ...cards];
  return all.length > 0 ? `Opened by ${some(all)}.` : "Nothing opens it.";
}

export function some(names: readonly string[]): string {
  const more = names.length - 4;
  return more > 1 ? `${names.slice(0, 4).join(", ")} and ${more} more` : names.join(", ");
}
