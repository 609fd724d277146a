/** One PIN, however it is grouped: "12-34" and "12 34" are 1234. Letters count. */
export function normalisePin(entry: string): string {
  return entry.replace(/[\s-]/g, "");
}

/** Whether a device may keep the PIN, as a hash, for more than the hours of a grant. */
export function isBindable(entry: string): boolean {
  return /^[a-z\d]{3,12}$/i.test(entry);
}
