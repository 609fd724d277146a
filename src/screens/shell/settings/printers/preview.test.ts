/*
 * Prints orders through a print service started for the test and compares the preview with a
 * drawing of the job that the service received.
 */
import { expect, test, vi } from "vitest";
import { RESTAURANT_PRINTERS as printers } from "../../../../../local/demo/printers";
import type { Job } from "../../../../../local/print-service/jobs";
import { startPrintService } from "../../../../../local/print-service/service";
import { drawByContext } from "../../../../services/printing/preview";
import { printByContext } from "../../../../services/printing/print";
import { upsertProfile } from "../../../../services/printing/profiles";
import { drawPaper } from "../../../../services/printing/rules/paper/drawing/drawing";
import { paperChars } from "../../../../services/printing/rules/printer-config";
import { sampleOrders } from "./samples";

// Each order runs four times: two printers with their widths, 80 and 58, times two output modes.
test("the preview is the paper that comes out, on both widths and in both forms of output", async () => {
  const stored = new Map<string, string>();
  // Keeps stored values in memory, as the test has no browser storage to rely on.
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
  // Port 0 lets the system choose a free port, so the real one is read from the service
  // afterwards.
  const service = await startPrintService({ isOwnOrigin: () => false, ports: [0], printers });
  const proxyUrl = `http://127.0.0.1:${service.ports[0]}`;
  // Holds markup, a control character, half a surrogate pair and letters beyond ASCII, to see that
  // the drawing escapes or drops what does not belong in it.
  const hostile = { name: "</text><script>\u0007\ud800 & Söhne 汤", quantity: 1, totalPrice: 3 };
  for (const { order } of [...sampleOrders(), { order: { createdAt: 1e12, items: [hostile] } }]) {
    for (const [printerName, paperWidth] of [["Counter Receipt", 80] as const, ["Bar", 58] as const]) {
      for (const outputMode of ["raw", "gdi"] as const) {
        const printer = { connectionType: "usb", printerName, paperWidth, outputMode, proxyUrl } as const;
        upsertProfile({ id: "panel", enabled: true, ...printer });
        expect((await printByContext("panel", order)).success).toBe(true);
        // The first job is taken for the one just printed.
        const [job] = (await (await fetch(`${proxyUrl}/jobs`)).json()) as Job[];
        const { drawing } = await drawByContext("panel", order);
        expect(drawing).toBe(drawPaper(job!.paper, paperChars(job!)));
        // The lookbehind lets line breaks pass as the one control character allowed.
        expect(drawing).not.toMatch(/<script|\p{Control}(?<!\n)|\p{Surrogate}/u);
      }
    }
  }
  await service.close();
  vi.unstubAllGlobals();
});
