import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

/** The first has no window: starting it takes a quarter of the work, and the machine has many to start. */
const NAMES = [
  "chromium-headless-shell",
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
];

/** Chromium as CHROMIUM_PATH names it, else the first one on the PATH. */
export function findChromium(): string {
  const named = process.env.CHROMIUM_PATH;
  const folders = (process.env.PATH ?? "").split(delimiter);
  const candidates = named ? [named] : NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
  const found = candidates.find(canRun);
  if (found) return found;
  throw new Error(
    named
      ? `CHROMIUM_PATH names ${named}, which is not there or cannot be run.`
      : "The tests need Chromium. Install it (on Debian: apt-get install chromium) or name it in CHROMIUM_PATH.",
  );
}

function canRun(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
