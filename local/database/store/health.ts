import { spawn } from "node:child_process";
import { existsSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { SECOND } from "../../../src/base/time";
import { tellIfSlow } from "../../../src/base/wait";

/**
 * Reading a damaged data file can end the whole program, and writing would spread the damage. So a file that is not
 * as it was when the store was last closed (the program was killed, or somebody put the file there) is first read
 * through by a program of its own.
 */
export async function checkData(folder: string): Promise<void> {
  const seal = sealOf(folder);
  const known = existsSync(join(folder, SEAL)) ? readFileSync(join(folder, SEAL), "utf8") : undefined;
  if (seal === known) return;
  const tell = () => console.log("The data are being checked. This can take some minutes: please wait.");
  if (seal !== undefined && (await tellIfSlow(isReadable(folder), SECOND, tell))) return;
  throw new Error(
    `its data file is ${seal ? "damaged" : "gone"}. Nothing in it was changed. ` +
      "Put a good copy of the folder in its place, or name another one to start without data",
  );
}

/** Notes how a properly closed store looks. */
export function sealData(folder: string): void {
  writeFileSync(join(folder, SEAL), sealOf(folder) ?? "");
}

const SEAL = "closed";

function sealOf(folder: string): string | undefined {
  const file = statSync(join(folder, "data.mdb"), { throwIfNoEntry: false });
  return file && file.size > 0 ? `${file.size} ${file.mtimeMs}` : undefined;
}

const READ_THROUGH = `
  import { open } from "lmdb";
  import { statSync } from "node:fs";
  const root = open({ path: process.argv[1], compression: true, readOnly: true });
  const { lastPageNumber, pageSize } = root.getStats();
  if (statSync(process.argv[1] + "/data.mdb").size < (lastPageNumber + 1) * pageSize) process.exit(1);
  for (const name of ["documents", "entries", "about"]) {
    for (const entry of root.openDB({ name })?.getRange() ?? []) void entry.value;
  }
`;

function isReadable(folder: string): Promise<boolean> {
  const args = ["--input-type=module", "--eval", READ_THROUGH, folder];
  return new Promise((resolve, reject) => {
    const reading = spawn(process.execPath, args, { cwd: import.meta.dirname, stdio: "ignore" });
    reading.once("error", reject);
    reading.once("exit", (code) => resolve(code === 0));
  });
}
