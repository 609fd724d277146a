/*
 * Checks what is left in a data folder after its writer was killed or ran out of disk. The writer
 * is built once into a plain script and runs as a process of its own on the test's folder; each
 * number it prints counts as a promise that the order is stored. Once it has exited, the test
 * opens the same folder and holds the contents against those numbers.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { createInterface } from "node:readline";
import { text } from "node:stream/consumers";
import { build } from "vite";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { openDatabase } from "./database";
import type { Query } from "./types";

let outDir: string;
let folder: string;

beforeAll(async () => {
  outDir = resolve("dist/crash-test");
  const entry = join(import.meta.dirname, "crash-writer.ts");
  await build({ configFile: false, logLevel: "error", build: { ssr: entry, target: "node20", outDir } });
});
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "crash-"));
  return () => rm(folder, { recursive: true });
});
afterAll(() => rm(outDir, { recursive: true }));

/** `prefix` is what the shell does first. */
function startWriter(last: number, prefix = "") {
  const args = [process.execPath, join(outDir, "crash-writer.js"), folder, String(last)];
  // The arguments after the script become $0 and $@, so paths with spaces stay whole. Through exec
  // the writer takes the shell's place, and a kill hits the writer itself.
  return spawn("sh", ["-c", `${prefix} exec "$0" "$@"`, ...args], { stdio: ["ignore", "pipe", "ignore"] });
}

test("a program killed while it writes loses nothing that it answered, and leaves nothing half done", async () => {
  let answered = 0;
  for (const answersBeforeTheEnd of [1, 40, 90]) {
    const writer = startWriter(answered);
    // Listens before the output is read, as the exit may come during the loop and would be missed
    // afterwards.
    const exit = once(writer, "exit");
    let answers = 0;
    for await (const line of createInterface(writer.stdout)) {
      answered = Number(line);
      // The loop reads on after the kill: lines already in the pipe were answered too and must
      // count.
      if (++answers === answersBeforeTheEnd) writer.kill("SIGKILL");
    }
    await exit;

    const database = await openDatabase(folder);
    const orders = database.query({ collection: "branches/A/orders" });
    const keys = database.query({ collection: "branches/A/orderIdempotency" });
    const { count } = database.get("branches/A/counters/orders")!.fields;
    // The count may be ahead of the last line, as a commit can be stored before its number is
    // printed.
    expect(count).toBeGreaterThanOrEqual(answered);
    expect(orders).toHaveLength(Number(count));
    expect(keys.map(({ fields }) => fields.orderId)).toEqual(
      orders.map(({ path }) => path.split("/").at(-1)),
    );
    for (const order of orders) {
      // Finds each order by its number as well, so an index entry that is missing or left over
      // shows up.
      const where: Query["where"] = [["orderNumber", "==", order.fields.orderNumber!]];
      expect(database.query({ collection: "branches/A/orders", where })).toEqual([order]);
    }
    // The next writer goes on from what is stored, so it gives no number twice.
    answered = Number(count);
    await database.close();
  }
});

test("a full disk refuses a change and ends nothing; what was stored is there", async () => {
  // a file that may not grow any more, which is no reason to end the program either
  const writer = startWriter(0, "trap '' XFSZ; ulimit -f 4000;");
  const exit = once(writer, "exit");
  const lines = (await text(writer.stdout)).trim().split("\n");
  // Code 0 and no signal: the writer ended by itself and was not stopped by the limit.
  expect(await exit).toEqual([0, null]);
  expect(lines.at(-1)).toContain("The disk may be full");
  const database = await openDatabase(folder);
  // The last line is the message; each line before it stands for one stored order.
  expect(database.query({ collection: "branches/A/orders" })).toHaveLength(lines.length - 1);
  await database.close();
});
