/** The id that a new view or submenu gets from its name: "Lunch Menu #2" is "lunch_menu_2". */
export function createSafeDocumentId(name: string, now = Date.now()): string {
  const id = name
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9_]+/g, "_")
    .replace(/_+/g, "_")
    .replace(/^_|_$/g, "");
  return id || `view_${now}`;
}
