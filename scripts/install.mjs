// Installs what the project needs and is missing.
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, statSync } from "node:fs";
import { delimiter, join, resolve } from "node:path";

export const root = resolve(import.meta.dirname, "..");

/** Ends the program with a sentence that says what to do. */
export function stop(sentence) {
  console.error(`\n${sentence}\n`);
  process.exit(1);
}

export function run(command, args, options = {}) {
  // on Windows npm is a script, which only a shell can start
  const shell = process.platform === "win32" && command !== process.execPath;
  const { status } = spawnSync(command, args, { cwd: root, stdio: "inherit", shell, ...options });
  return status === 0;
}

/** Packages are there when npm's own record of them is newer than the lock file and names the same ones. */
export function installPackages() {
  const record = join(root, "node_modules/.package-lock.json");
  const lock = join(root, "package-lock.json");
  if (existsSync(record) && statSync(record).mtimeMs >= statSync(lock).mtimeMs) return;
  if (existsSync(record) && sameVersions(record, lock)) return;
  console.log("Installing packages …");
  if (!run("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"])) {
    stop("The packages could not be installed. Check the connection to the package registry and try again.");
  }
}

function sameVersions(record, lock) {
  const [installed, wanted] = [record, lock].map((file) => JSON.parse(readFileSync(file, "utf8")).packages);
  return Object.entries(wanted).every(
    ([path, { version, optional }]) => path === "" || optional || installed[path]?.version === version,
  );
}

export function onPath(...names) {
  const folders = (process.env.PATH ?? "").split(delimiter);
  return names.some((name) => folders.some((folder) => existsSync(join(folder, name))));
}
