import { openDatabase } from "./database";

/**
 * Writes orders until it is killed or the disk is full, and says the number of each as soon as it is stored. For
 * crash.test.ts.
 */
const [, , folder = "", last = "0"] = process.argv;
const database = await openDatabase(folder);
let next = Number(last);

async function writeOrders(): Promise<void> {
  for (;;) {
    const count = ++next;
    const id = String(count).padStart(6, "0");
    await database.transaction((transaction) => {
      transaction.set(`branches/A/orders/${id}`, { orderNumber: id, note: "x".repeat(count % 5_000) });
      transaction.set(`branches/A/orderIdempotency/${id}`, { orderId: id });
      transaction.set("branches/A/counters/orders", { count });
    });
    process.stdout.write(`${count}\n`);
  }
}

// several at once share a commit, as the writes of many screens do
await Promise.all([writeOrders(), writeOrders(), writeOrders()]).catch((error) => console.log(error.message));
