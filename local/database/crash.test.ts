import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { createInterface } from "node:readline";
import { build } from "vite";
import { expect, test } from "vitest";
import { openDatabase } from "./database";
import type { Query } from "./types";

test("a program killed while it writes loses nothing that it answered, and leaves nothing half done", async () => {
  const outDir = resolve("dist/crash-test");
  await build({
    configFile: false,
    logLevel: "error",
    build: { ssr: join(import.meta.dirname, "crash-writer.ts"), target: "node20", outDir },
  });
  const folder = await mkdtemp(join(tmpdir(), "crash-"));
  let answered = 0;
  for (const answersBeforeTheEnd of [1, 40, 90]) {
    const writer = spawn(process.execPath, [join(outDir, "crash-writer.js"), folder, String(answered)]);
    const exit = once(writer, "exit");
    let answers = 0;
    for await (const line of createInterface(writer.stdout)) {
      answered = Number(line);
      if (++answers === answersBeforeTheEnd) writer.kill("SIGKILL");
    }
    await exit;

    const database = await openDatabase(folder);
    const orders = database.query({ collection: "branches/A/orders" });
    const keys = database.query({ collection: "branches/A/orderIdempotency" });
    const { count } = database.get("branches/A/counters/orders")!.fields;
    expect(count).toBeGreaterThanOrEqual(answered);
    expect(orders).toHaveLength(Number(count));
    expect(keys.map(({ fields }) => fields.orderId)).toEqual(
      orders.map(({ path }) => path.split("/").at(-1)),
    );
    for (const order of orders) {
      const where: Query["where"] = [["orderNumber", "==", order.fields.orderNumber!]];
      expect(database.query({ collection: "branches/A/orders", where })).toEqual([order]);
    }
    answered = Number(count);
    await database.close();
  }
  await rm(folder, { recursive: true });
  await rm(outDir, { recursive: true });
});
