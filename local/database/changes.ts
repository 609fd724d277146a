import { checkTime } from "./size";
import {
  type Change,
  type Changes,
  DELETE_FIELD,
  type Fields,
  SERVER_TIME,
  Timestamp,
  type Value,
} from "./types";
import { checkField, editCopy, fieldNames, isFields } from "./values";

/** The fields of a new document: marks are carried out, what has no value is left out. */
export function newFields(changes: Changes, time: Timestamp): Fields {
  return joinFields({}, changes, time);
}

/** Joins the changes into the fields, nested records too. */
export function joinFields(fields: Fields, changes: Changes, time: Timestamp): Fields {
  const joined = { ...fields };
  for (const [name, change] of Object.entries(changes)) {
    // a field that a function leaves open stays as it is
    if (change === undefined) continue;
    checkField(name);
    const current = joined[name];
    if (change === DELETE_FIELD) delete joined[name];
    else if (isFields(change) && isFields(current))
      joined[name] = joinFields(current, change as Changes, time);
    else joined[name] = newValue(change, time);
  }
  return joined;
}

/** Replaces each named field whole; the names may lead into records. */
export function updateFields(fields: Fields, changes: Changes, time: Timestamp): Fields {
  const edited = editCopy(fields);
  for (const [path, change] of Object.entries(changes)) {
    if (change !== undefined) edited.set(fieldNames(path), newFields({ change }, time).change);
  }
  return edited.fields;
}

function newValue(change: Change, time: Timestamp): Value {
  // the store keeps no half a character, and an index entry for one would outlive its document
  if (typeof change === "string") return change.replace(/\p{Surrogate}/gu, "\ufffd");
  if (change === SERVER_TIME) return time;
  if (change instanceof Timestamp) return checkTime(change);
  if (Array.isArray(change)) return change.map((entry) => newValue(entry, time));
  return isFields(change) ? newFields(change as Changes, time) : (change as Value);
}
