/*
 * Sends jobs over HTTP to a running print service and checks both what the sender is told and what
 * reached the paper. The printers are small TCP listeners that answer status questions in a
 * scripted way and record the text between two questions. Timeouts run on a fake clock, which
 * either a silent printer or passTime() moves on, while the sockets are real. The tests therefore
 * wait for socket events such as "connection" and "drop" to know how far the service has come.
 */
import { once } from "node:events";
import { type AddressInfo, connect, createServer, type Socket } from "node:net";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { type PrintService, startPrintService } from "./service";

/** The printers of these tests are listeners of this machine: nothing may go to any other address. */

let service: PrintService;
beforeEach(async () => {
  // setInterval is left out on purpose: passTime() needs a real one to drive the faked clock.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  // Port 0 lets the system pick a free port, which print() then reads from service.ports.
  service = await startPrintService({ isOwnOrigin: () => false, ports: [0] });
});
afterEach(async () => {
  // Comes before close(), as a timeout set while closing would stand still on a clock that nobody
  // moves.
  vi.useRealTimers();
  await service.close();
});

async function print(port: number, text: string, signal?: AbortSignal) {
  // The text travels as an array of byte numbers, so "Tea" becomes [84,101,97].
  const body = JSON.stringify({ ipAddress: "127.0.0.1", port, data: [...Buffer.from(text)] });
  const answer = await fetch(`http://127.0.0.1:${service.ports[0]}/print`, { method: "POST", body, signal });
  return answer.json();
}

/** From now on, and faster than people's. */
function passTime() {
  // Each 10 real milliseconds count as 100, so a wait of 10 seconds is over in about one.
  const passing = setInterval(() => vi.advanceTimersByTime(100), 10);
  const stop = () => clearInterval(passing);
  onTestFinished(stop);
  return stop;
}

/**
 * The listener takes these three bytes as the question how it is. The service sends them once
 * before the job and once behind it.
 */
const ASKED = "\x10\x04\x02";
const READY = 0x12;
const NO_PAPER = READY | 0x20;
/**
 * Holds the bit of NO_PAPER as well: 0x12, 0x20 and 0x04 together are 0x36. The case "is open"
 * thus also shows that the cover is named before the paper.
 */
const OPEN = NO_PAPER | 0x04;
type Reaction = number | "silent" | "hangs up" | "breaks off";

/** Takes one connection at a time. It reacts to the question how it is, then to the one behind the job. */
async function startPrinter(...reactions: [Reaction, Reaction?]) {
  // Filled with one entry for each job that arrived whole, up to and including the question behind
  // it.
  const paper: string[] = [];
  const lines: Socket[] = [];
  const server = createServer((line) => {
    let heard = "";
    lines.push(line);
    line.on("error", () => {});
    line.setEncoding("latin1").on("data", (text: string) => {
      // Judged before the new text is added: what comes first on a connection is the question, and
      // what follows belongs to the job.
      const isJob = heard !== "";
      heard += text;
      // A job may come in several pieces, so nothing happens until the question stands at the end.
      if (!heard.endsWith(ASKED)) return;
      // Cuts off the question at both ends. As latin1 makes one character of each byte, the
      // lengths fit.
      if (isJob) paper.push(heard.slice(ASKED.length, -ASKED.length));
      const reaction = reactions[isJob ? 1 : 0];
      if (typeof reaction === "number") line.write(Uint8Array.of(reaction));
      else if (reaction === "hangs up") line.end();
      else if (reaction === "breaks off") line.resetAndDestroy();
      // nobody waits any longer for an answer
      else vi.advanceTimersByTime(10_000);
    });
  });
  // Further connections are closed at once, and the server emits "drop" for each, which the tests
  // below wait for.
  server.maxConnections = 1;
  await once(server.listen(0, "127.0.0.1"), "listening");
  // close() only stops new connections, so those still open are destroyed one by one.
  onTestFinished(() => {
    server.close();
    for (const line of lines) line.destroy();
  });
  return { port: (server.address() as AddressInfo).port, paper, server };
}

/**
 * The answer when the job went out but nobody knows whether it was printed. It is the same whether
 * the printer breaks off, falls silent or reports a lack of paper afterwards.
 */
const unsure = { success: false, error: "Proxy timeout" };
// Each row has the printer's reactions, the answer and the paper. A printer that reports a fault
// before the job gets none of it, so its paper stays empty. One that is silent at first still gets
// the job, and hanging up in order after it counts as success.
test.each<[string, [Reaction, Reaction?], object, string[]]>([
  ["is ready", [READY, READY], { success: true }, ["Tea"]],
  ["never says how it is", ["silent", "hangs up"], { success: true }, ["Tea"]],
  ["has no paper", [NO_PAPER], { success: false, error: "The printer is out of paper." }, []],
  ["is open", [OPEN], { success: false, error: "The printer's cover is open." }, []],
  ["loses its paper on the way", [READY, NO_PAPER], unsure, ["Tea"]],
  ["breaks off", [READY, "breaks off"], unsure, ["Tea"]],
  ["falls silent", [READY, "silent"], unsure, ["Tea"]],
])("of a printer that %s the till hears what is true", async (_, reactions, answer, paper) => {
  const printer = await startPrinter(...reactions);
  expect(await print(printer.port, "Tea")).toEqual(answer);
  expect(printer.paper).toEqual(paper);
});

// The listener has room for one connection, so whoever holds it keeps the others out. The test
// goes through three stages: another computer holds the printer while two jobs are given up, two
// new jobs follow, and another computer gets in between those two.
test("another computer prints first and between our jobs; what its page has given up does not come out later", async () => {
  const printer = await startPrinter(READY, "hangs up");
  const other = connect(printer.port, "127.0.0.1");
  await once(other, "connect");
  const page = new AbortController();
  const jobs = ["Tea", "Soup"].map((text) => print(printer.port, text, page.signal));
  // The service has now tried the printer and been turned away, so the jobs are given up while
  // they wait and not before they were sent.
  await once(printer.server, "drop");
  page.abort();
  for (const job of jobs) await expect(job).rejects.toThrow("aborted");
  const again = ["Tea, again", "Soup, again"].map((text) => print(printer.port, text));
  other.destroy();
  const stopTime = passTime();
  // the first one is for a job that nobody wants any more
  for (let lines = 0; lines < 2; lines++) await once(printer.server, "connection");
  // With the clock standing still, the next steps do not compete with waits of the service that
  // would otherwise run out.
  stopTime();
  await Promise.race(again);
  // Listened for before the other computer connects, so that no refusal is missed.
  const refusal = once(printer.server, "drop");
  const next = connect(printer.port, "127.0.0.1");
  // Being connected does not yet prove that the printer took it: a connection over the limit is
  // accepted first and then closed.
  await once(next, "connect");
  const { localPort } = next;
  passTime();
  // The event carries the refused side's port as remotePort. If that were localPort, the other
  // computer would have been turned away; here it has to be the service, which must have let go of
  // the printer between its jobs.
  expect(await refusal).not.toMatchObject([{ remotePort: localPort }]);
  next.destroy();
  expect(await Promise.all(again)).toEqual([{ success: true }, { success: true }]);
  // Sorted because the order of the two is not what is tested. "Tea" and "Soup" from the page that
  // gave up must not be there.
  expect(printer.paper.sort()).toEqual(["Soup, again", "Tea, again"]);
});

test("a printer that is off is said to be, by its address", async () => {
  const { port, server } = await startPrinter(READY);
  // Closed before the job is sent, so nothing listens at that port and READY is never used.
  server.close();
  passTime();
  const error = `No printer answers at 127.0.0.1:${port}.`;
  expect(await print(port, "Tea")).toEqual({ success: false, error });
});

test("whoever ends the program with Ctrl-C lets the ticket out that is on its way, and its page hears of it", async () => {
  const printer = await startPrinter(READY, READY);
  const job = print(printer.port, "Tea");
  // Waits until the service has reached the printer, so that closing meets a job that has begun.
  await once(printer.server, "connection");
  // afterEach closes the service once more, so close() has to bear a second call.
  await service.close();
  expect([await job, printer.paper]).toEqual([{ success: true }, ["Tea"]]);
});
