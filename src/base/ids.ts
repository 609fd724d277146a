const LETTERS = "0123456789abcdefghijklmnopqrstuvwxyz";

/** Random digits and lower-case letters, fit for ids that nobody may guess. */
export function randomText(length: number): string {
  let text = "";
  while (text.length < length) {
    for (const byte of crypto.getRandomValues(new Uint8Array(length * 2))) {
      // 252 is the last multiple of 36 in a byte: above it the first letters would come more often
      if (byte < 252 && text.length < length) text += LETTERS[byte % 36];
    }
  }
  return text;
}

/** `<prefix>_<milliseconds>_<random>` */
export function timedId(prefix: string, now = Date.now(), randomLength = 8): string {
  return `${prefix}_${now}_${randomText(randomLength)}`;
}

/** Browsers have `crypto.randomUUID` only on this machine and at https, not for a tablet of the same network. */
export function randomUuid(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = (bytes[6]! & 0x0f) | 0x40;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
}
