/*
 * Runs the print service on a free local port and talks to it over HTTP, as pages and the app do.
 * Every test starts a fresh service with the demo restaurant's printers, whose jobs are only kept
 * in a list, and reads back through GET /jobs what came out. A fault set by POST /fault holds
 * until the next one, so the order of steps within a test matters.
 */
import { once } from "node:events";
import { createServer, get, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { RESTAURANT_PRINTERS as printers } from "../demo/printers";
import { isOwnPage, networkName } from "../http";
import { type PrintService, startPrintService } from "./service";

const OWN = "http://order.localhost:8080";
let service: PrintService;
let address: string;

beforeEach(async () => {
  service = await startPrintService({
    isOwnOrigin: (origin) => isOwnPage(origin, 8080),
    ports: [0],
    printers,
  });
  address = `http://127.0.0.1:${service.ports[0]}`;
});
afterEach(() => service.close());

/**
 * Resolves for a 403 or 500 too; it rejects only when no answer comes. Unlike a browser, fetch in
 * Node lets the caller set the origin.
 */
const post = (path: string, body: unknown, origin = OWN) =>
  fetch(address + path, {
    method: "POST",
    headers: { origin, "content-type": "application/json" },
    body: JSON.stringify(body),
  });
/**
 * The bytes are "H", "i" and a line feed, hence the one line "Hi" on the paper.
 */
const hello = { ipAddress: "192.0.2.50", port: 9100, data: [72, 105, 10] };

test("a page of the system prints, any other is refused and prints nothing", async () => {
  const asked = await fetch(`${address}/print`, { method: "OPTIONS", headers: { origin: OWN } });
  expect(asked.headers.get("access-control-allow-origin")).toBe(OWN);
  // Neither the service's own port nor 8080; without a port it is 80. "null" is the text that
  // browsers send for a page without a usable origin. The origin is compared along with the status
  // so that a failure names it.
  for (const origin of ["https://elsewhere.test", "http://localhost:3000", "http://localhost", "null"]) {
    expect([origin, (await post("/print/panel", hello, origin)).status]).toEqual([origin, 403]);
  }
  expect(await (await post("/print/panel", hello)).json()).toEqual({ success: true });
  const jobs = await (await fetch(`${address}/jobs`)).json();
  // The array must match in length as well, so this one job also shows that the four refused ones
  // left nothing.
  expect(jobs).toMatchObject([{ printer: "Kitchen", request: hello, paper: [{ text: "Hi" }] }]);
  // the start tells people to open counters by this name
  const named = `http://${networkName() ?? "localhost"}:8080`;
  expect((await post("/print/panel", hello, named)).status).toBe(200);
  // fetch always names the host that it asks
  const renamed = get(`${address}/jobs`, { headers: { host: "elsewhere.test" } });
  const [answer] = (await once(renamed, "response")) as [IncomingMessage];
  expect(answer.resume().statusCode).toBe(403);
});

test("a job that does not print is never reported as printed", async () => {
  const answers = [
    await post("/print", { printerName: "Attic", data: [65] }),
    await post("/print", { printerName: "Bar" }),
  ];
  // "paper" answers with status 200 and "refused" with 500, yet both bodies have the same form, so
  // the body is what tells whether a job printed.
  for (const fault of ["paper", "refused"]) {
    await post("/fault", { fault });
    answers.push(await post("/print", hello));
  }
  expect(await Promise.all(answers.map((answer) => answer.json()))).toEqual(
    Array(4).fill({
      success: false,
      error: expect.stringMatching(/^(No printer|The job|The printer) .+\.$/),
    }),
  );
  // "stopped" and "silent" cut off only the paths for print, printers and health. /fault and /jobs
  // still answer, so the test can go on from here.
  await post("/fault", { fault: "stopped" });
  await expect(post("/print", hello)).rejects.toThrow();
  await post("/fault", { fault: "silent" });
  // The service leaves this request open without a word, so only the limit of 200 ms ends it.
  await expect(fetch(`${address}/health`, { signal: AbortSignal.timeout(200) })).rejects.toThrow("timeout");
  expect(await (await fetch(`${address}/jobs`)).json()).toEqual([]);
});

test("no printer installed is said as none, while those in the network still print, also for the Android app", async () => {
  const installed = async () => (await fetch(`${address}/printers`)).json();
  expect(await installed()).toEqual({ printers: expect.arrayContaining(["Bar", "Save as PDF"]) });
  await post("/fault", { fault: "uninstalled" });
  expect(await installed()).toEqual({ printers: [] });
  expect(await (await post("/print", { printerName: "Bar", data: [65] })).json()).toMatchObject({
    success: false,
  });
  // The same bytes as in `hello`, as base64. "uninstalled" is still set: it takes away only
  // printers without an address.
  const job = { host: "192.0.2.50", port: 9100, data: btoa("Hi\n"), encoding: "base64", timeoutMs: 7_000 };
  expect(await (await post("/from-app", job)).json()).toEqual({ success: true });
  const jobs = await (await fetch(`${address}/jobs`)).json();
  expect(jobs).toMatchObject([{ printer: "Kitchen", way: "from the Android app", paper: [{ text: "Hi" }] }]);
});

test("a taken port is said in a sentence and stops nothing else", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  // Port 0 gets a free port that stays held, so the service below is sure to find it taken.
  const other = createServer().listen(0, "127.0.0.1");
  await new Promise((resolve) => other.once("listening", resolve));
  const { port } = other.address() as AddressInfo;
  const second = await startPrintService({ isOwnOrigin: () => false, ports: [port, 0] });
  // The taken port is left out of the list, and the one opened for 0 remains.
  expect(second.ports).toHaveLength(1);
  expect(warn).toHaveBeenCalledWith(expect.stringContaining(`Port ${port} is taken`));
  // afterEach closes only `service`, so this one has to be closed here.
  await second.close();
  other.close();
});
