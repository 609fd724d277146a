/** Stands for what the cloud uses of Node.js, so that the same seed gives the same ids. */

const hex = (bytes: number) =>
  Array.from({ length: bytes }, () =>
    Math.floor(Math.random() * 256)
      .toString(16)
      .padStart(2, "0"),
  ).join("");

export const randomBytes = (bytes: number) => ({ toString: () => hex(bytes) });

export function createHash() {
  let text = "";
  const hash = {
    update(more: string) {
      text += more;
      return hash;
    },
    digest: () => text.replaceAll("/", "_"),
  };
  return hash;
}

export const isDeepStrictEqual = (one: unknown, other: unknown) =>
  JSON.stringify(one) === JSON.stringify(other);

export const timingSafeEqual = (one: Buffer, other: Buffer) => one.equals(other);
