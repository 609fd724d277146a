/**
 * A text as a QR code, for guests who hold up their phones. Any bytes up to 412 of them, so damaged that 15 % can still be
 * missing: enough for an address.
 */

/** By version, from 1: error correction bytes of a block, and how many blocks there are. */
const BLOCKS: readonly (readonly [check: number, count: number])[] = [
  [10, 1],
  [16, 1],
  [26, 1],
  [18, 2],
  [24, 2],
  [16, 4],
  [18, 4],
  [22, 4],
  [22, 5],
  [26, 5],
  [30, 5],
  [22, 8],
  [22, 9],
  [24, 9],
  [24, 10],
];

/** Rows of dark cells. Fails for a text that is too long. */
export function qrCode(text: string): boolean[][] {
  const bytes = [...new TextEncoder().encode(text)];
  const version = BLOCKS.findIndex((_, at) => bytes.length <= roomOf(at + 1)) + 1;
  if (version === 0) throw new Error("The text is too long for a QR code.");
  const code = withChecks(framed(bytes, version), version);
  const drawings = MASKS.map((_, mask) => draw(code, version, mask));
  return drawings.reduce((best, next) => (evenness(next) < evenness(best) ? next : best));
}

/** All bytes of a code. */
function totalOf(version: number): number {
  const marks = version < 2 ? 0 : Math.floor(version / 7) + 2;
  const cells = (16 * version + 128) * version + 64;
  const taken = version < 2 ? 0 : (25 * marks - 10) * marks - 55 + (version < 7 ? 0 : 36);
  return Math.floor((cells - taken) / 8);
}

function dataOf(version: number): number {
  const [check, count] = BLOCKS[version - 1]!;
  return totalOf(version) - check * count;
}

const lengthBits = (version: number) => (version < 10 ? 8 : 16);
const roomOf = (version: number) => Math.floor((dataOf(version) * 8 - 4 - lengthBits(version)) / 8);

const bitsOf = (value: number, length: number) =>
  Array.from({ length }, (_, at) => (value >>> (length - 1 - at)) & 1);

/** The bytes behind what they are and how many, filled up to the end. */
function framed(bytes: readonly number[], version: number): number[] {
  const bits = [
    ...bitsOf(0b0100, 4),
    ...bitsOf(bytes.length, lengthBits(version)),
    ...bytes.flatMap((byte) => bitsOf(byte, 8)),
    ...bitsOf(0, 4),
  ];
  const size = dataOf(version);
  const data = Array.from({ length: Math.min(size, Math.ceil(bits.length / 8)) }, (_, at) =>
    bits.slice(at * 8, at * 8 + 8).reduce((sum, bit, place) => sum | (bit << (7 - place)), 0),
  );
  return [...data, ...Array.from({ length: size - data.length }, (_, at) => (at % 2 === 0 ? 0xec : 0x11))];
}

/** In the field of 256 elements that these codes count in. */
function times(one: number, other: number): number {
  let product = 0;
  for (let bit = 7; bit >= 0; bit--) {
    product = (product << 1) ^ ((product >>> 7) * 0x11d);
    product ^= ((other >>> bit) & 1) * one;
  }
  return product;
}

/** The remainder by which a reader finds and mends errors. */
function checksOf(data: readonly number[], length: number): number[] {
  let divisor = [1];
  for (let at = 0, root = 1; at < length; at++, root = times(root, 2)) {
    const scaled = divisor.map((factor) => times(factor, root));
    divisor = [...divisor, 0].map((factor, place) => factor ^ (scaled[place - 1] ?? 0));
  }
  const rest = [...data, ...Array<number>(length).fill(0)];
  for (let at = 0; at < data.length; at++) {
    const lead = rest[at]!;
    divisor.forEach((factor, place) => {
      rest[at + place]! ^= times(factor, lead);
    });
  }
  return rest.slice(data.length);
}

/** Blocks are woven into each other, so that one stain takes a little of each. The last ones may be a byte longer. */
function withChecks(data: readonly number[], version: number): number[] {
  const [check, count] = BLOCKS[version - 1]!;
  const short = Math.floor(data.length / count);
  const firstLong = count - (data.length % count);
  const startOf = (block: number) => block * short + Math.max(0, block - firstLong);
  const blocks = Array.from({ length: count }, (_, at) => data.slice(startOf(at), startOf(at + 1)));
  const checks = blocks.map((block) => checksOf(block, check));
  const woven = (lists: readonly (readonly number[])[]) =>
    Array.from({ length: Math.max(...lists.map((list) => list.length)) }, (_, at) =>
      lists.flatMap((list) => list[at] ?? []),
    ).flat();
  return [...woven(blocks), ...woven(checks)];
}

/** Which cells are turned over, so that no large plain spots come about. */
const MASKS: readonly ((x: number, y: number) => boolean)[] = [
  (x, y) => (x + y) % 2 === 0,
  (_, y) => y % 2 === 0,
  (x) => x % 3 === 0,
  (x, y) => (x + y) % 3 === 0,
  (x, y) => (Math.floor(x / 3) + Math.floor(y / 2)) % 2 === 0,
  (x, y) => ((x * y) % 2) + ((x * y) % 3) === 0,
  (x, y) => (((x * y) % 2) + ((x * y) % 3)) % 2 === 0,
  (x, y) => (((x + y) % 2) + ((x * y) % 3)) % 2 === 0,
];

function draw(code: readonly number[], version: number, mask: number): boolean[][] {
  const size = version * 4 + 17;
  const cells: (boolean | undefined)[][] = Array.from({ length: size }, () => Array(size).fill(undefined));
  const set = (x: number, y: number, isDark: boolean) => {
    if (cells[y] && x >= 0 && x < size) cells[y]![x] = isDark;
  };
  const ring = (x: number, y: number, reach: number, light: readonly number[]) => {
    for (let down = -reach; down <= reach; down++)
      for (let right = -reach; right <= reach; right++)
        set(x + right, y + down, !light.includes(Math.max(Math.abs(right), Math.abs(down))));
  };

  for (let at = 0; at < size; at++) {
    set(6, at, at % 2 === 0);
    set(at, 6, at % 2 === 0);
  }
  const marks = marksOf(version);
  const last = marks.length - 1;
  for (const [column, x] of marks.entries()) {
    for (const [row, y] of marks.entries()) {
      const isCorner = [column, row].every((at) => at === 0 || at === last) && column + row < 2 * last;
      if (!isCorner) ring(x, y, 2, [1]);
    }
  }
  for (const [x, y] of [
    [3, 3],
    [size - 4, 3],
    [3, size - 4],
  ] as const)
    ring(x, y, 4, [2, 4]);

  const format = (mask << 10) | remainder(mask, 10, 0x537);
  bitsOf(format ^ 0x5412, 15).forEach((bit, at) => {
    // beside the upper left corner, around the timing lines, and once more in two parts
    if (at < 8) set(at < 6 ? at : at + 1, 8, bit === 1);
    else set(8, at === 8 ? 7 : 14 - at, bit === 1);
    if (at < 7) set(8, size - 1 - at, bit === 1);
    else set(size - 15 + at, 8, bit === 1);
  });
  set(8, size - 8, true);
  if (version >= 7) {
    bitsOf((version << 12) | remainder(version, 12, 0x1f25), 18).forEach((bit, from) => {
      const at = 17 - from;
      const [near, far] = [Math.floor(at / 3), size - 11 + (at % 3)];
      set(far, near, bit === 1);
      set(near, far, bit === 1);
    });
  }

  const bits = code.flatMap((byte) => bitsOf(byte, 8));
  let next = 0;
  for (let right = size - 1; right > 0; right -= 2) {
    // the column of the timing line is none
    if (right === 6) right--;
    const isUpward = ((right + 1) & 2) === 0;
    for (let step = 0; step < size; step++) {
      const y = isUpward ? size - 1 - step : step;
      for (const x of [right, right - 1])
        if (cells[y]![x] === undefined) set(x, y, (bits[next++] === 1) !== MASKS[mask]!(x, y));
    }
  }
  return cells as boolean[][];
}

/** Where the smaller marks stand, across and down. */
function marksOf(version: number): number[] {
  if (version < 2) return [];
  const count = Math.floor(version / 7) + 2;
  const step = Math.ceil((version * 4 + 4) / (count * 2 - 2)) * 2;
  return [6, ...Array.from({ length: count - 1 }, (_, at) => version * 4 + 10 - (count - 2 - at) * step)];
}

function remainder(value: number, length: number, divisor: number): number {
  let rest = value;
  for (let at = 0; at < length; at++) rest = (rest << 1) ^ ((rest >>> (length - 1)) * divisor);
  return rest;
}

/** How many cells are like those beside and below them. */
function evenness(rows: readonly boolean[][]): number {
  const isPlain = (x: number, y: number) =>
    [rows[y]![x + 1], rows[y + 1]?.[x], rows[y + 1]?.[x + 1]].every((cell) => cell === rows[y]![x]);
  return rows.reduce((sum, row, y) => sum + row.filter((_, x) => isPlain(x, y)).length, 0);
}
