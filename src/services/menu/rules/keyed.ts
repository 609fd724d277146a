/** A list by the keys of its things. Of equal keys the second has one of its own: no thing may go because another is called like it. */
export function keyed<Thing>(
  list: readonly Thing[],
  keyOf: (thing: Thing, at: number) => string,
): Map<string, Thing> {
  const things = new Map<string, Thing>();
  for (const [at, thing] of list.entries()) {
    let key = keyOf(thing, at);
    while (things.has(key)) key += "'";
    things.set(key, thing);
  }
  return things;
}
