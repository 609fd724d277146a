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
