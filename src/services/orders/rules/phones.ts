/**
 * By which a customer's orders are found: numbers that differ only in blanks, brackets and dashes are one customer's.
 * A text without digits is its own.
 */
export function normalizePhone(phone: string): string {
  return phone.replace(/[^\d+]/g, "") || phone.trim();
}
