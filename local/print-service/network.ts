import { connect, type Socket } from "node:net";
import { SECOND } from "../../src/base/time";
import { delay } from "../../src/base/wait";
import { UNSURE } from "../../src/services/printing/rules/result";

/** Printers in the network. Each takes a job's bytes as they are, and one connection at a time. */

/** Another counter may be printing there. */
const BUSY_LIMIT = 5 * SECOND;
const PAUSE = 250;
/** A printer that can say how it is does so at once. Many never do. */
const STATE_LIMIT = SECOND / 2;
const JOB_LIMIT = 10 * SECOND;
const HANG_UP_LIMIT = SECOND;
/** After each job, so that another counter's gets in between: it asks again every 250 ms. */
const GAP = 1.2 * PAUSE;

/** Asks what keeps the printer from printing. It answers before it prints what it was sent until then. */
const ASK_STATE = Uint8Array.of(0x10, 0x04, 0x02);
/** Some printers also report changes by themselves, in bytes of another form. */
const isState = (byte: number) => (byte & 0x93) === 0x12;
/** The cover first: while it is open, the paper is missed, too. */
const TROUBLES = [
  [0x04, "The printer's cover is open."],
  [0x20, "The printer is out of paper."],
  [0x40, "The printer reports a fault."],
] as const;

interface Line {
  socket: Socket;
  /** What the printer has said of itself. */
  states: number[];
}

/** Until then a printer still holds the line of the job before, or is another counter's. */
const hangUps = new Map<string, Promise<void>>();

/** Throws why the job did not come out, or that nobody knows. It is dropped when nobody wants it any more. */
export async function printInNetwork(
  host: string,
  port: number,
  data: Uint8Array,
  isWanted: () => boolean,
): Promise<void> {
  const printer = `${host}:${port}`;
  await hangUps.get(printer);
  const line = await reach(host, port);
  if (!line) throw new Error(`No printer answers at ${printer}.`);
  const { socket, states } = line;
  try {
    const trouble = troubleOf(states[0]);
    if (trouble) throw new Error(trouble);
    if (!isWanted()) throw new Error(UNSURE);
    // the first answer may still be on its way
    const before = Math.max(1, states.length);
    socket.write(data);
    socket.end(ASK_STATE);
    await hear(socket, JOB_LIMIT, () => states.length > before);
    const hasAnswered = states.length > before;
    const isTaken = hasAnswered ? !troubleOf(states.at(-1)) : socket.closed && !socket.errored;
    if (!isTaken) throw new Error(UNSURE);
  } finally {
    hangUps.set(printer, hangUp(socket));
  }
}

/** A line on which the printer has had the time to say how it is. */
async function reach(host: string, port: number): Promise<Line | undefined> {
  const end = performance.now() + BUSY_LIMIT;
  for (let left = BUSY_LIMIT; left > 0; left = end - performance.now()) {
    const line: Line = { socket: connect(port, host), states: [] };
    const { socket, states } = line;
    socket.on("data", (bytes) => states.push(...bytes.filter(isState)));
    // how it ended is read from the socket
    socket.on("error", () => {});
    await hear(socket, left, () => !socket.connecting);
    if (!socket.connecting && !socket.closed) {
      socket.write(ASK_STATE);
      await hear(socket, STATE_LIMIT, () => states.length > 0);
      if (!socket.closed) return line;
    }
    socket.destroy();
    await delay(PAUSE);
  }
  return undefined;
}

/** Waits until the printer has done something, has hung up, or the time is over. */
function hear(socket: Socket, limitMs: number, isDone: () => boolean): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      for (const event of EVENTS) socket.off(event, look);
      resolve();
    };
    const look = () => {
      if (isDone() || socket.closed) end();
    };
    const timer = setTimeout(end, limitMs);
    for (const event of EVENTS) socket.on(event, look);
    look();
  });
}
const EVENTS = ["connect", "data", "close"] as const;

async function hangUp(socket: Socket): Promise<void> {
  socket.end();
  await hear(socket, HANG_UP_LIMIT, () => false);
  socket.destroy();
  await delay(GAP);
}

function troubleOf(state = 0): string | undefined {
  return TROUBLES.find(([bit]) => state & bit)?.[1];
}
