import { execFile } from "node:child_process";
import { SECOND } from "../../src/base/time";
import { delay, withLimit } from "../../src/base/wait";
import { UNSURE } from "../../src/services/printing/rules/result";

/** Printers that are installed on this computer, by the programs that Linux and macOS have for them. */

/** A computer that is slower prints without having said how its printer is. */
const STATE_LIMIT = SECOND;
const PRINTED_LIMIT = 12 * SECOND;
const PAUSE = 250;

/** None where these programs are missing, as on Windows. */
export async function installedPrinters(): Promise<string[]> {
  const list = await run("lpstat", ["-a"]).catch(() => "");
  // a name that begins with a dash would be an option
  return list.match(/^[^\s-]\S*/gm) ?? [];
}

/** The name is one of those. Throws why the job did not come out, or that nobody knows. */
export async function printInstalled(name: string, data: Uint8Array): Promise<void> {
  // once it has the job, half of that may be out
  const state = await withLimit(run("lpstat", ["-p", name]), STATE_LIMIT).catch(() => "");
  if (state.includes(" disabled since "))
    throw new Error("The printer is paused in its computer's settings.");
  const [job] = /\S+-\d+/.exec(await run("lp", ["-d", name, "-o", "raw"], data)) ?? [];
  if (!job) throw new Error(UNSURE);
  const end = performance.now() + PRINTED_LIMIT;
  while (performance.now() < end) {
    await delay(PAUSE);
    const waiting: string = await run("lpstat", ["-W", "not-completed", "-o", name]).catch(() => job);
    if (!waiting.split(/\s+/).includes(job)) return;
  }
  // else it comes out whenever the printer is switched on, hours later
  await run("cancel", [job]).catch(() => {});
  throw new Error(UNSURE);
}

function run(program: string, words: string[], input: Uint8Array = new Uint8Array()): Promise<string> {
  return new Promise((resolve, reject) => {
    const options = { env: { ...process.env, LC_ALL: "C" }, timeout: 10 * SECOND };
    const running = execFile(program, words, options, (error, said, complaint) => {
      if (error) reject(new Error(error.killed ? UNSURE : complaint.trim() || error.message));
      else resolve(said);
    });
    // it may end without having read all
    running.stdin?.on("error", () => {});
    running.stdin?.end(input);
  });
}
