/*
 * Turns plain field data into the write objects that a commit takes. The three writing functions
 * differ in which fields the mask names and in whether the document must exist already; they all
 * end in `toWrite`, which walks the data once and sorts every entry into values, mask paths or
 * transforms. Marks lie in the data among ordinary values and are recognised by their class.
 */
import { typedValue } from "../../../local/database/protocol/json";
import { Timestamp as StoredTime, type Value } from "../../../local/database/types";
import { isRecord } from "../../../src/base/text";

/** The client kit's writes as it sends them. */

/** The database's name on the wire. */
export const ROOT = "projects/shop/databases/(default)/documents";

/** One change of one document. */
export type KitWrite = Record<string, unknown>;

/** What stands where a value would, for the cloud to fill in. */
class Mark {
  /**
   * Without a transform the mark means deletion: under a mask the path is named but no value is
   * sent, and the database removes such a field.
   */
  constructor(readonly transform?: object) {}
}

export const serverTimestamp = () => new Mark({ setToServerValue: "REQUEST_TIME" });
/**
 * Integers travel as strings in this wire form, so `by` has to be a whole number.
 */
export const increment = (by: number) => new Mark({ increment: { integerValue: String(by) } });
export const deleteField = () => new Mark();

export class FieldPath {
  readonly names: string[];
  constructor(...names: string[]) {
    this.names = names;
  }
}

export interface SetOptions {
  merge?: boolean;
  mergeFields?: (string | FieldPath)[];
}

/** Replaces the document, or joins the fields into it. */
export function setting(path: string, data: object, { merge, mergeFields }: SetOptions = {}): KitWrite {
  const named = mergeFields?.map((field) => (field instanceof FieldPath ? field.names : [field]));
  return toWrite(path, data, named ?? (merge ? "leaves" : undefined));
}

/** Replaces these fields of a document that is there. */
export function updating(path: string, data: object): KitWrite {
  const named = Object.keys(data).map((name) => [name]);
  return { ...toWrite(path, data, named), currentDocument: { exists: true } };
}

/** The same for single entries of records in it: paths and values, one after the other. */
export function updatingAt(path: string, changes: readonly unknown[]): KitWrite {
  const data = {};
  const named: string[][] = [];
  // Paths with a common start share one record: a, b with 1 and a, c with 2 build { a: { b: 1, c:
  // 2 } }. Both full paths are named, so other entries of a stay.
  for (let at = 0; at < changes.length; at += 2) {
    const { names } = changes[at] as FieldPath;
    const last = names.at(-1)!;
    let record: Record<string, unknown> = data;
    for (const name of names.slice(0, -1)) {
      record[name] ??= {};
      record = record[name] as Record<string, unknown>;
    }
    record[last] = changes[at + 1];
    named.push(names);
  }
  return { ...toWrite(path, data, named), currentDocument: { exists: true } };
}

/** `changed` names the fields that are replaced; without it all are. */
function toWrite(path: string, data: object, changed?: string[][] | "leaves"): KitWrite {
  const leaves: string[] = [];
  const transforms: object[] = [];
  const read = (record: object, above: string[]): object => {
    const fields = Object.entries(record).flatMap(([name, value]): [string, unknown][] => {
      const names = [...above, name];
      if (value instanceof Mark) {
        if (value.transform) transforms.push({ fieldPath: pathOf(names), ...value.transform });
        else leaves.push(pathOf(names));
        return [];
      }
      const isMap = isRecord(value) && !isTime(value);
      // A filled map is not named itself, or merging would replace it whole. An empty one has
      // nothing beneath it to name, so it is.
      if (!isMap || Object.keys(value).length === 0) leaves.push(pathOf(names));
      return [[name, isMap ? { mapValue: { fields: read(value, names) } } : toTyped(value)]];
    });
    return Object.fromEntries(fields);
  };
  const fields = read(data, []);
  const isTransform = (fieldPath: string) =>
    transforms.some((other) => "fieldPath" in other && other.fieldPath === fieldPath);
  // Must follow `read`, which fills both lists. A named field with a transform leaves the mask, or
  // its missing value would count as a deletion. An empty mask is still sent, so merging a lone
  // increment does not become a replacement.
  const mask = changed === "leaves" ? leaves : changed?.map(pathOf).filter((field) => !isTransform(field));
  return {
    update: { name: `${ROOT}/${path}`, fields },
    ...(mask && { updateMask: { fieldPaths: mask } }),
    updateTransforms: transforms,
  };
}

/**
 * Quoting keeps a dot inside a name from splitting it: the names a.b and c give `a.b`.`c`.
 */
const pathOf = (names: string[]) => names.map((name) => `\`${name.replace(/[\\`]/g, "\\$&")}\``).join(".");

const isTime = (value: object): value is { toMillis(): number } => "toMillis" in value;

function toTyped(value: unknown): object {
  if (value === undefined) throw new Error("The database takes no fields without a value.");
  return typedValue(ROOT, toStored(value));
}

function toStored(value: unknown): Value {
  if (Array.isArray(value)) return value.map(toStored);
  if (!isRecord(value)) return value as Value;
  if (isTime(value)) return StoredTime.fromMillis(value.toMillis());
  // Reached only for records inside arrays, since `read` takes the others apart itself.
  return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, toStored(field)]));
}
