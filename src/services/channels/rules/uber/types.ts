/**
 * A menu as Uber Eats keeps it. The store gives back what it was sent, field by field, and by that a change is told:
 * the fields stand in the order in which they are sent.
 */
export interface UberMenuPayload {
  items: UberItem[];
  modifier_groups: UberModifierGroup[];
  categories: UberCategory[];
  menus: UberMenuEntry[];
  display_options: object;
}

export interface UberText {
  translations: { en_us: string };
}

/** A dish, or an option of one. */
export interface UberItem {
  id: string;
  title: UberText;
  /** In cents. */
  price_info: { price: number; in_store_price?: number };
  external_data: string;
  description?: UberText;
  image_url?: string;
  /** An option says here how often it may be taken in its group. */
  quantity_info: { overrides?: UberQuantityOverride[] };
  modifier_group_ids?: { ids: string[] };
}

interface UberQuantityOverride {
  context_type: "MODIFIER_GROUP";
  context_value: string;
  quantity: UberQuantity;
}

export interface UberQuantity {
  min_permitted?: number;
  max_permitted?: number;
  min_permitted_unique?: number;
  max_permitted_unique?: number;
}

export interface UberModifierGroup {
  id: string;
  title: UberText;
  external_data: string;
  quantity_info: { quantity: UberQuantity };
  modifier_options: UberEntity[];
}

export interface UberCategory {
  id: string;
  title: UberText;
  entities: UberEntity[];
}

export interface UberEntity {
  type: "ITEM";
  id: string;
}

interface UberMenuEntry {
  id: string;
  title: UberText;
  service_availability: { day_of_week: string; time_periods: UberPeriod[] }[];
  category_ids: string[];
}

/** "09:00" to "17:30". */
interface UberPeriod {
  start_time: string;
  end_time: string;
}

/** By date, "2025-12-24", with one period each; from 00:00 to 00:00 means closed all day. */
export type HolidayHours = Record<string, { open_time_periods: UberPeriod[] }>;
