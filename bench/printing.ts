/**
 * From the call to the job on its way to the print service, for a ticket of 40 lines: the time that the staff would
 * feel. Nothing else may be fetched on the way. Then how long the preview in Settings takes to draw the same ticket: it
 * follows each letter that is typed, so it has to stay below 16 ms.
 */
import { drawByContext } from "../src/services/printing/preview";
import { printByContext } from "../src/services/printing/print";
import { upsertProfile } from "../src/services/printing/profiles";

const stored = new Map<string, string>();
const requests: { at: number; url: string }[] = [];
Object.assign(globalThis, {
  localStorage: {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  },
  fetch: async (url: string) => {
    requests.push({ at: performance.now(), url });
    return new Response('{"success":true}');
  },
});

const order = {
  orderNumber: "20260118-012",
  orderType: "pickup",
  items: Array.from({ length: 20 }, (_, index) => ({
    name: `Chicken Shawarma Plate ${index}`,
    categoryTitle: `Category ${index % 5}`,
    quantity: 2,
    totalPrice: 31.98,
    path: [{ id: `option${index}`, label: "Extra Cheese (+$0.90)", price: 0.9 }],
  })),
  subtotal: 639.6,
  tax: 51.17,
};
stored.set(
  "zel:printer:kitchenItemCategorySortConfig:v1",
  JSON.stringify({ config: { order: ["Category 3", "Category 1"] } }),
);

for (const outputMode of ["raw", "gdi"] as const) {
  upsertProfile({
    id: "kitchen",
    enabled: true,
    printerName: "Kitchen",
    template: "kitchen_ticket",
    outputMode,
  });
  const drawn: number[] = [];
  for (let run = 0; run < 200; run++) {
    const start = performance.now();
    await drawByContext("kitchen", order);
    drawn.push(performance.now() - start);
  }
  tell(`preview, ${outputMode}`, drawn);
  const times: number[] = [];
  for (let run = 0; run < 200; run++) {
    requests.length = 0;
    const start = performance.now();
    const result = await printByContext("kitchen", order);
    if (!result.success || requests.length !== 1) throw new Error("Not one request, or not printed");
    times.push(requests[0]!.at - start);
  }
  tell(`printing, ${outputMode}`, times);
}

function tell(what: string, times: number[]): void {
  const inOrder = times.toSorted((one, other) => one - other);
  const figures = { first: times[0], median: inOrder[100], slowest: inOrder.at(-1) };
  const text = Object.entries(figures).map(([name, time]) => `${name} ${time!.toFixed(2)} ms`);
  console.log(`${what}: ${text.join(", ")}`);
}
