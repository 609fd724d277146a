import { subscribe, unsubscribe } from "node:diagnostics_channel";
import { access, chmod, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import type { Socket } from "node:net";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { RESTAURANT_PRINTERS as printers } from "../../../local/demo/printers";
import type { Job } from "../../../local/print-service/jobs";
import { allSent } from "../../../local/print-service/send";
import { type PrintService, startPrintService } from "../../../local/print-service/service";
import { openCashDrawerByContext } from "./drawer";
import { printByContext, printCopies, printReceipt } from "./print";
import { getProfile, upsertProfile } from "./profiles";
import { setRoute, setRouteCopyCount, setRouteLanguageMode, upsertCustomRoute } from "./routes";
import { DRAWER_JOB, ESC_POS } from "./rules/paper/escpos";
import type { PrinterProfile } from "./rules/printer-config";
import { testConnection } from "./test-prints";

let service: PrintService;
let address: string;

// Port 0 lets the system pick a free one, so the address is known only after the start.
beforeAll(async () => {
  service = await startPrintService({ isOwnOrigin: () => false, ports: [0], printers });
  address = `http://127.0.0.1:${service.ports[0]}`;
});
afterAll(() => service.close());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const announced = vi.fn();
let before = 0;

// Node has none of the browser's globals that the printing code uses. The map is new for each
// test, so profiles and routes do not carry over, and the empty window offers no Android app. The
// fault lives in the shared service and has to be cleared there.
beforeEach(async () => {
  const stored = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
  vi.stubGlobal("dispatchEvent", announced);
  vi.stubGlobal("window", {});
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await fail("none");
  before = (await allJobs()).length;
});

async function fail(fault: string) {
  await fetch(`${address}/fault`, { method: "POST", body: JSON.stringify({ fault }) });
}

async function allJobs(): Promise<Job[]> {
  return (await fetch(`${address}/jobs`)).json() as Promise<Job[]>;
}

/** What came out of the printers since the test began, oldest first: "Bar: 1 Cola | cut". */
async function printed(): Promise<string[]> {
  // The service lists the newest job first, so those from before the test are at the end: with 2
  // before and 5 now, slice(0, -2) keeps the 3 new ones. With none before, -0 is falsy and
  // undefined keeps the whole list, where slice(0, 0) would give nothing.
  const jobs = (await allJobs()).slice(0, -before || undefined).reverse();
  return jobs.map(({ printer, paper }) => {
    const lines = paper.map((line) => (line.kind === "text" ? line.text.trim() : line.kind));
    return `${printer}: ${lines.filter((line) => line !== "" && !/^[-=]+$/.test(line)).join(" | ")}`;
  });
}

const bare = {
  showRestaurantName: false,
  showDate: false,
  showTotals: false,
  showPaymentMethod: false,
  showItemPrices: false,
};
/**
 * What a test passes comes last and so wins over these defaults. A profile that could not be
 * stored fails here, not later as a puzzling print error.
 */
function setUp(id: string, own: Partial<PrinterProfile>) {
  expect(upsertProfile({ id, enabled: true, proxyUrl: address, content: bare, ...own })).toBe(true);
}

/**
 * The customer's name holds the ESC/POS command that opens a cash drawer: ESC p 0 25 250. On paper
 * its three control characters have to come out as blanks, leaving "Eve p  ú", and no drawer may
 * open.
 */
const order = {
  orderNumber: "20260118-007",
  createdAt: new Date(2026, 0, 18, 15, 7).getTime(),
  orderType: "pickup",
  customerName: "Eve\x1bp\0\x19\xfa",
  items: [{ name: "Cola", quantity: 2, totalPrice: 5, printToKitchenSecondLanguage: "可乐" }],
};

test("each purpose prints on its printer, in its language, and leaves the order as it was", async () => {
  setUp("panel", { connectionType: "usb", printerName: "Counter Receipt" });
  setUp("kitchen", { ipAddress: "192.0.2.50", template: "kitchen_ticket" });
  setUp("bar", { printerName: "Bar", outputMode: "gdi", paperWidth: 58 });
  upsertCustomRoute({ name: "Bar!", profileId: "bar" });
  setRouteLanguageMode("kitchen", "both");
  // Printing gets a copy, so that a change made to it shows in the comparison with the original
  // below.
  const given = structuredClone(order);
  const results = [
    await printByContext("customer", given),
    await printByContext("KITCHEN", given),
    await printByContext("bar", given),
  ];
  expect(results.map((result) => [result.success, result.profileId])).toEqual([
    [true, "panel"],
    [true, "kitchen"],
    [true, "bar"],
  ]);
  expect(given).toEqual(order);
  // Order 20260118-007 is shortened to #7. Only the kitchen's route asks for both languages; its
  // two Chinese characters come out as four question marks, and 7 characters, 36 blanks and 5 for
  // the price fill a line of 48.
  expect(await printed()).toEqual([
    "Counter Receipt: #7     Pickup | Eve p  ú | 2 Cola | cut",
    `Kitchen: 01/18/2026    03:07 PM | #7     Pickup | Eve p  ú | 2  ????${" ".repeat(36)}$5.00 | Cola`,
    "Bar: #7     Pickup | Eve p  ú | 2 Cola",
  ]);
});

test("the drawer opens when it is asked to, on the first printer that is on", async () => {
  setUp("panel", { printerName: "Counter Receipt", outputMode: "gdi", enabled: false });
  expect(await openCashDrawerByContext()).toMatchObject({
    success: false,
    error: 'Printer disabled (drawer routed to "panel")',
  });
  setUp("customer", { printerName: "Counter Receipt", outputMode: "gdi" });
  expect((await openCashDrawerByContext()).success).toBe(true);
  await testConnection(getProfile("customer"));
  // The first attempt met a printer that is switched off and must not have left a job, so the
  // drawer's job and the test print are the only ones.
  const [drawer, plain, ...others] = await printed();
  expect(drawer).toBe("Counter Receipt: reset | drawer | drawer");
  expect(plain).toMatch(/^Counter Receipt: TEST PRINT \| [\d/]+ \d\d:\d\d [AP]M$/);
  expect(others).toEqual([]);
});

// Each row gives the service's fault, what differs in the profile, a part of the technical error
// and a part of the advice. A stopped service appears twice because the two output modes report it
// differently: raw speaks of its fallback, gdi passes on the message of fetch.
test.each<[string, Partial<PrinterProfile>, string, string]>([
  ["paper", {}, "The printer is out of paper.", "Front desk is out of paper. Put in a new roll"],
  [
    "refused",
    {},
    "Proxy HTTP 500: The printer refused the job.",
    "Front desk did not print: The printer refused the job. Check it",
  ],
  ["stopped", {}, "Proxy failed/unreachable. Started fallback event, but", "Start Zel Printer Service"],
  ["stopped", { outputMode: "gdi" }, "fetch failed", "Start Zel Printer Service"],
  [
    "none",
    { printerName: "Attic" },
    'No printer named "Attic" is installed',
    "Front desk is no longer installed",
  ],
  [
    "none",
    { printerName: "Print to PDF", outputMode: "gdi" },
    "Selected printer is a virtual PDF",
    "would save a file",
  ],
  [
    "none",
    { printerName: "", connectionType: "usb" },
    "Missing Windows Printer Name",
    "has no printer chosen",
  ],
  ["none", { printerName: "" }, "Missing printer IP or port", "has no network address"],
  ["none", { enabled: false }, "Printer disabled", "Front desk is switched off"],
  ["none", { proxyUrl: " " }, "No proxy configured", "was not reached"],
])("%s %o is not printed, and the person learns why", async (fault, own, error, help) => {
  await fail(fault);
  setUp("panel", { name: "Front desk", printerName: "Counter Receipt", ...own });
  const result = await printReceipt(order, "panel");
  expect(result).toMatchObject({ success: false, error: expect.stringContaining(error) });
  expect(result).toMatchObject({ help: expect.stringContaining(help) });
  // A failure reported after paper had come out would lead the person to print the order twice.
  expect(await printed()).toEqual([]);
});

/** A kitchen's printer of its own, which the Android app reaches without any service. */
function setUpAndroidKitchen() {
  const send = vi.fn(async () => ({ ok: true }));
  const Capacitor = { getPlatform: () => "android", Plugins: { CorvantaPrinterTcp: { send } } };
  vi.stubGlobal("window", { top: { Capacitor } });
  setUp("kitchen", { ipAddress: "192.0.2.50", connectionType: "networkandroid" });
  // The kitchen's tickets go to the fryer's printer, which the test sets up itself. The kitchen's
  // own printer is thereby only the one to fall back on.
  setRoute("kitchen", "fryer");
  return send;
}

test.each([
  ["gdi", "GDI proxy timeout"],
  ["raw", "Proxy timeout"],
] as const)("a ticket whose print service answers late comes out once: %s", async (outputMode, error) => {
  const send = setUpAndroidKitchen();
  // the service's own port, so that there is a second one to try
  setUp("fryer", { printerName: "Bar", outputMode, proxyUrl: "http://127.0.0.1:17810/print" });
  // The real functions are taken before they are replaced, since the replacements call them.
  const { fetch } = globalThis;
  const timeout = AbortSignal.timeout.bind(AbortSignal);
  // The service listens on a port of the system's choice, so requests to ports 17810 to 17819 are
  // sent there instead. The path stays as it is.
  vi.stubGlobal("fetch", (url: string, init: RequestInit) =>
    fetch(url.replace(/^http:..127.0.0.1:1781\d/, address), init),
  );
  // However long the code means to wait, it gives up after 300 ms, while the late answer is still
  // outstanding.
  vi.spyOn(AbortSignal, "timeout").mockImplementation(() => timeout(300));
  await fail("late");
  expect(await printByContext("kitchen", order)).toMatchObject({
    error,
    help: expect.stringContaining("If no ticket has come out"),
  });
  // A timeout does not tell whether the ticket was printed. Here it was, so neither the Android
  // app nor the second port may be tried, or the kitchen would cook the order twice.
  expect(send).not.toHaveBeenCalled();
  expect(await printed()).toHaveLength(1);
});

test("a route's copies come out, and the person learns how many did", async () => {
  setUp("panel", { printerName: "Bar" });
  setRouteCopyCount("panel", 3);
  const print = () => printCopies("panel", () => printByContext("panel", order));
  expect(await print()).toMatchObject({ success: true });
  expect(await printed()).toHaveLength(3);
  const { fetch } = globalThis;
  // The printer loses its power after each answered request: the first copy comes out and the
  // second fails, which gives "1 of 3". The inner call uses the real fetch and so does not trigger
  // itself.
  vi.stubGlobal("fetch", async (url: string, init: RequestInit) => {
    const answer = await fetch(url, init);
    await fetch(`${address}/off`, { method: "POST", body: JSON.stringify({ printers: ["Bar"] }) });
    return answer;
  });
  expect(await print()).toMatchObject({
    help: expect.stringMatching(/^1 of 3 tickets came out. .* has no power. Switch it on/),
  });
});

test("a kitchen ticket that finds no service goes out from the Android app itself", async () => {
  const send = setUpAndroidKitchen();
  setUp("fryer", { printerName: "Bar" });
  await fail("stopped");
  // The result names both printers: the one that the route meant and the one that printed in its
  // place.
  expect(await printByContext("kitchen", order)).toMatchObject({
    success: true,
    profileId: "kitchen",
    routedProfileId: "fryer",
    fallbackUsed: true,
  });
  // No port was set in the profile, so 9100 is the default.
  expect(send).toHaveBeenCalledWith(expect.objectContaining({ host: "192.0.2.50", port: 9100 }));
  // a printer in the network needs no service there, however it was set up
  setUp("fryer", { ipAddress: "192.0.2.51", printerName: "" });
  expect(await printByContext("kitchen", order)).toMatchObject({ success: true });
  expect(send).toHaveBeenLastCalledWith(expect.objectContaining({ host: "192.0.2.51" }));
});

/** In place of the programs by which a computer prints: they keep the job in a folder, and it waits there while "off" is. */
const PROGRAMS = {
  lpstat: `case "$1" in
    -a) printf '%s accepting requests since Tue\\n' -x Receipts;;
    -p) test "$2 $LC_ALL" = 'Receipts C' && test -e paused && echo 'printer Receipts disabled since Tue -';;
    *) if [ -e off ]; then echo 'Receipts-7 ana 1024'; fi;;
  esac`,
  lp: `test "$*" = '-d Receipts -o raw' && cat > job && echo 'request id is Receipts-7 (1 file(s))'`,
  cancel: `test "$*" = Receipts-7 && mv off cancelled`,
};

/** The print service ends as soon as it has begun with a job. */
function endWithJob() {
  // The service runs in this process, so Node's diagnostics channel hands over the socket of each
  // request that it receives. The latest one is kept.
  let line: Socket | undefined;
  const hear = (message: unknown) => {
    line = (message as { socket: Socket }).socket;
  };
  subscribe("http.server.request.start", hear);
  onTestFinished(() => void unsubscribe("http.server.request.start", hear));
  const { fetch } = globalThis;
  return vi.spyOn(globalThis, "fetch").mockImplementation(async (...request) => {
    const answer = await fetch(...request);
    // fetch resolves once the headers are in. Cutting the connection then means that whatever is
    // left of the answer never arrives.
    line?.destroy();
    return answer;
  });
}

test("a printer on a cable gets receipts and opens the drawer, and prints nothing when it is switched on later", async () => {
  const folder = await mkdtemp(join(tmpdir(), "cable-"));
  for (const [name, program] of Object.entries(PROGRAMS)) {
    // Each program first changes to the folder, so its marker files and the job are found there
    // whatever directory it is started from.
    await writeFile(join(folder, name), `#!/bin/sh\ncd '${folder}'\n${program}\n`);
    await chmod(join(folder, name), 0o755);
  }
  // The folder comes first in PATH, so the service finds these programs before any that the
  // computer has itself.
  vi.stubEnv("PATH", folder + delimiter + process.env.PATH);
  const real = await startPrintService({ isOwnOrigin: () => false, ports: [0] });
  onTestFinished(async () => {
    await real.close();
    await rm(folder, { recursive: true });
  });
  const proxyUrl = `http://127.0.0.1:${real.ports[0]}`;
  const installed = await fetch(`${proxyUrl}/printers`);
  // lpstat names a second printer, "-x", which has to be left out of the list.
  expect(await installed.json()).toEqual({ printers: ["Receipts"], drivers: false });

  // as Printer Setup has it, and the computer has no drivers
  const printer = { connectionType: "usb", outputMode: "gdi", proxyUrl } as const;
  setUp("panel", { ...printer, printerName: "Receipts", content: { ...bare, showItemPrices: true } });
  expect(await printByContext("panel", order)).toMatchObject({ success: true });
  const job = () => readFile(join(folder, "job"), "latin1");
  expect(await job()).toContain(`2 Cola${" ".repeat(37)}$5.00\n`);
  expect(await job()).toContain(ESC_POS.CUT_PARTIAL);
  expect(await openCashDrawerByContext()).toMatchObject({ success: true });
  // Every job overwrites the file, so it shows the last one only. That it still holds the drawer's
  // job further down proves that the paused printer was given nothing.
  expect(await job()).toBe(DRAWER_JOB);
  // as many computers do by themselves after a fault
  await writeFile(join(folder, "paused"), "");
  const error = "The printer is paused in its computer's settings.";
  expect(await printByContext("panel", order)).toMatchObject({ error });
  expect(await job()).toBe(DRAWER_JOB);
  await rm(join(folder, "paused"));

  await writeFile(join(folder, "off"), "");
  // setInterval stays real, because it is what moves the faked clock on below.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  const late = printByContext("panel", order);
  await expect.poll(job).toContain("Cola");
  // its page has given up before its turn, and asks for it again
  const page = new AbortController();
  const body = JSON.stringify({ printerName: "Receipts", data: [...Buffer.from("Tea")] });
  const givenUp = fetch(`${proxyUrl}/print`, { method: "POST", body, signal: page.signal }).then((answer) =>
    answer.text(),
  );
  // Waiting for another answer gives the print request time to reach the service before its page
  // gives up.
  await fetch(`${proxyUrl}/printers`);
  page.abort();
  await expect(givenUp).rejects.toThrow("aborted");
  // Every 10 ms the clock moves on by 250 ms, so 100 ticks, about one second, pass for 25 seconds
  // of waiting.
  const passing = setInterval(() => vi.advanceTimersByTime(250), 10);
  onTestFinished(() => clearInterval(passing));
  expect(await late).toMatchObject({ error: "Proxy timeout" });
  // Only cancel creates this file, by renaming "off". It proves that the waiting ticket was
  // withdrawn, and it also switches the printer on again for the steps that follow.
  await access(join(folder, "cancelled"));
  // a service that has died with the job cannot say that it came out
  const ended = endWithJob();
  expect(await openCashDrawerByContext()).toMatchObject({
    help: expect.stringContaining("did not answer in time. If the drawer is still shut, try again."),
  });
  // a job whose page has gone before its turn would not come out
  await allSent();
  expect(await printByContext("panel", order)).toMatchObject({ error: "Proxy timeout" });
  // The requests after this one need their whole answer again.
  ended.mockRestore();
  // it would be an option of that program
  setUp("panel", { ...printer, printerName: "-x" });
  expect(await printByContext("panel", order)).toMatchObject({
    error: expect.stringContaining("No printer"),
  });
  await real.close();
  // The drawer's job had replaced the earlier ticket, so this is the one that was reported as a
  // timeout. It did come out: the error means that nobody confirmed it, not that nothing was
  // printed.
  expect(await job()).toContain("Cola");
});
