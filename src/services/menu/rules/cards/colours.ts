/** What forms save for a card without colours of its own. On screen such a card looks like all others of its kind. */
export const BLACK = "#000000";
export const WHITE = "#ffffff";
