// Checks that imports point one way only: pages → screens → services → ui → base, and local → rules and base.
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";

const root = resolve(import.meta.dirname, "..");

/** Where a file stands, as the direction of imports knows places. */
function placeOf(file) {
  const [top, second, third, fourth] = file.split("/");
  if (top !== "src") return { layer: top };
  if (second === "services" && fourth === "rules") return { layer: "rules" };
  return { layer: second, room: second === "screens" ? third : undefined };
}

const MAY_IMPORT = {
  base: ["base"],
  rules: ["base", "rules"],
  ui: ["base", "ui"],
  services: ["base", "rules", "ui", "services"],
  screens: ["base", "rules", "ui", "services", "screens"],
  local: ["base", "rules", "local"],
};

function* sources(folder) {
  for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
    const path = `${folder}/${entry.name}`;
    if (entry.isDirectory() && entry.name !== "node_modules") yield* sources(path);
    else if (/\.ts$/.test(entry.name)) yield path;
  }
}

const faults = [];
for (const file of [...sources("src"), ...sources("local")]) {
  const from = placeOf(file);
  // a test may stand on anything: the real cloud for a service, a service for a rule
  if (!(from.layer in MAY_IMPORT) || /\.test\.ts$/.test(file)) continue;
  const text = readFileSync(join(root, file), "utf8");
  for (const [, target] of text.matchAll(/(?:from|import)\s*\(?\s*["'](\.[^"']+)["']/g)) {
    const path = relative(root, resolve(root, dirname(file), target));
    const to = placeOf(path);
    const otherScreen = from.layer === "screens" && to.layer === "screens" && from.room !== to.room;
    if (!MAY_IMPORT[from.layer].includes(to.layer) || otherScreen)
      faults.push(`${file} must not import ${path}`);
  }
}

for (const fault of faults) console.error(fault);
if (faults.length > 0) process.exit(1);
console.log("Imports point the right way.");
