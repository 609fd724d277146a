/** A JSON value with the line where it begins, so that a mistake can be shown where it stands. */
export interface Located {
  value: unknown;
  line: number;
  fields: Map<string, Located>;
}

export class LineError extends Error {
  constructor(
    readonly line: number,
    message: string,
  ) {
    super(message);
  }
}

/**
 * The y flag lets a match begin only at lastIndex, so nothing between two tokens is skipped
 * unseen. The last group takes a single character that can begin no token. No token spans a line
 * break. The pattern is looser than JSON: 01 or "\q" passes here and is refused by JSON.parse in
 * literal.
 */
const TOKEN =
  /\s*(?:([{}[\],:])|("(?:[^"\\\n]|\\.)*")|(true|false|null|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?)|(\S))/y;

/** Reads JSON text. Fails with the line of the first mistake, which the runtime's own reader does not tell. */
export function readLocated(text: string): Located {
  // TOKEN is shared by all calls, and one that threw leaves lastIndex in the middle of its text.
  // Without this, the next text would be read from there.
  TOKEN.lastIndex = 0;
  let token: string | undefined;
  let line = 1;

  // At the end of the text exec finds nothing and puts lastIndex back to 0, so one more call would
  // start again from the top. It does not come to that: literal and expect both throw while token
  // is undefined.
  const next = (): void => {
    const found = TOKEN.exec(text);
    token = found?.[0].trim();
    const end = found ? TOKEN.lastIndex : text.length;
    line = text.slice(0, end).split("\n").length;
    if (found?.[4] !== undefined) throw new LineError(line, `${found[4]} is not expected here.`);
  };
  const isAt = (wanted: string) => token === wanted;
  const expect = (wanted: string): void => {
    if (!isAt(wanted)) throw new LineError(line, `${wanted} is missing before ${token ?? "the end"}.`);
    next();
  };
  // Does not move on, so that the caller can still name the token in a message and then calls next
  // itself. A bracket or comma that stands where a value belongs also fails here.
  const literal = (): unknown => {
    try {
      return JSON.parse(token ?? "");
    } catch {
      throw new LineError(
        line,
        token === undefined ? "The text ends too early." : `${token} is not expected here.`,
      );
    }
  };

  const read = (): Located => {
    // The line is taken now, since reading the content moves it to where the value ends.
    const found: Located = { value: undefined, line, fields: new Map() };
    if (isAt("{")) {
      next();
      while (!isAt("}")) {
        // A comma must be followed by another name: in {"a":1,} the closing bracket reaches
        // literal and is refused. A name that comes twice keeps its last value.
        if (found.fields.size > 0) expect(",");
        const name = literal();
        if (typeof name !== "string") throw new LineError(line, `The name ${token} needs quotation marks.`);
        next();
        expect(":");
        found.fields.set(name, read());
      }
      found.value = Object.fromEntries([...found.fields].map(([name, { value }]) => [name, value]));
    } else if (isAt("[")) {
      const list: unknown[] = [];
      next();
      while (!isAt("]")) {
        if (list.length > 0) expect(",");
        // Of an entry only the value is kept, so whoever gets the result knows just the line where
        // the list begins, not those of its entries.
        list.push(read().value);
      }
      found.value = list;
    } else found.value = literal();
    // Moves past the closing bracket or the literal. The loops and the check for the end rely on
    // read leaving the token after the value as the current one.
    next();
    return found;
  };

  next();
  const whole = read();
  if (token !== undefined) throw new LineError(line, `${token} is not expected after the end.`);
  return whole;
}
