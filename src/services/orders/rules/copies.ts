import { readTime } from "../../../base/time";

type Fields = Record<string, unknown>;

/**
 * A document as the device stores it: plain values, moments in milliseconds, links to other documents as their paths,
 * nothing that is absent.
 */
export function plainCopy<Doc>(value: Doc): Doc {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return value.map(plainCopy) as Doc;
  if (isOneValue(value)) return oneValue(value) as Doc;
  const copy: Fields = {};
  for (const name in value) {
    if (value[name] !== undefined) copy[name] = plainCopy(value[name]);
  }
  return copy as Doc;
}

/** Whether a document says the same as such a copy. Asked of every order of the day at each news of one. */
export function haveSameContent(copy: unknown, document: unknown): boolean {
  if (copy === document) return true;
  if (typeof document !== "object" || document === null) return false;
  if (typeof copy !== "object" || copy === null) return isOneValue(document) && oneValue(document) === copy;
  if (Array.isArray(copy) && Array.isArray(document)) {
    return copy.length === document.length && copy.every((value, at) => haveSameContent(value, document[at]));
  }
  let more = 0;
  for (const name in copy) {
    const value = (copy as Fields)[name];
    if (!haveSameContent(value, (document as Fields)[name])) return false;
    if (value !== undefined) more++;
  }
  for (const name in document) if ((document as Fields)[name] !== undefined) more--;
  return more === 0;
}

function isMoment(value: object): boolean {
  return "toMillis" in value || value instanceof Date;
}

/** Other applications link orders to documents of theirs. Such a link holds the whole client kit, which holds itself. */
function isLink(value: object): value is { path: unknown } {
  return "firestore" in value && "path" in value;
}

const isOneValue = (value: object) => isMoment(value) || isLink(value);
const oneValue = (value: object) => (isLink(value) ? String(value.path) : readTime(value));
