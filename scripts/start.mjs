// Starts the whole system on this machine, after installing and building what is missing or has changed.
import { existsSync, readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { installPackages, root, run, stop } from "./install.mjs";

installPackages();
build("The pages", "dist/pages/index.html", ["src", "pages", "vite.config.ts"], []);
build(
  "The local cloud",
  "dist/local/main.js",
  ["src", "local", "vite.local.config.ts"],
  ["--config", "vite.local.config.ts"],
);
await import("../dist/local/main.js");

function build(what, result, sources, args) {
  const file = join(root, result);
  const built = existsSync(file) ? statSync(file).mtimeMs : 0;
  if (
    Math.max(...["package-lock.json", ...sources].map((source) => lastChange(join(root, source)))) < built
  ) {
    return;
  }
  console.log(`Building: ${what.toLowerCase()} …`);
  if (!run(process.execPath, ["node_modules/vite/bin/vite.js", "build", "--logLevel", "warn", ...args]))
    stop(`${what} could not be built.`);
}

/** Of a file or of anything in a folder; the folders themselves tell of files that are gone. */
function lastChange(path) {
  const entry = statSync(path);
  if (!entry.isDirectory()) return entry.mtimeMs;
  return Math.max(entry.mtimeMs, ...readdirSync(path).map((name) => lastChange(join(path, name))));
}
