import {
  type Change,
  type Changes,
  DELETE_FIELD,
  type Fields,
  SERVER_TIME,
  type Timestamp,
  type Value,
} from "./types";
import { fieldNames, isRecord, withField } from "./values";

/** The fields of a new document: marks are carried out, what has no value is left out. */
export function newFields(changes: Changes, time: Timestamp): Fields {
  return joinFields({}, changes, time);
}

/** Joins the changes into the fields, nested records too. */
export function joinFields(fields: Fields, changes: Changes, time: Timestamp): Fields {
  const joined = { ...fields };
  for (const [name, change] of Object.entries(changes)) {
    if (change === undefined || change === DELETE_FIELD) delete joined[name];
    else if (isNested(change)) {
      const current = joined[name];
      joined[name] = joinFields(isRecord(current) ? current : {}, change, time);
    } else joined[name] = change === SERVER_TIME ? time : (change as Value);
  }
  return joined;
}

/** Replaces each named field whole; the names may lead into records. */
export function updateFields(fields: Fields, changes: Changes, time: Timestamp): Fields {
  let updated = fields;
  for (const [path, change] of Object.entries(changes)) {
    const value = newFields({ value: change }, time).value;
    updated = withField(updated, fieldNames(path), value);
  }
  return updated;
}

function isNested(change: Change): change is Changes {
  return isRecord(change);
}
