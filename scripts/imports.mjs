// Checks that imports point one way only: pages → screens → services → ui → base, and local → rules and base. The
// domains of services form no ring either; their rules are one layer below all of them.
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";

const root = resolve(import.meta.dirname, "..");

/** Where a file stands, as the direction of imports knows places. */
function placeOf(file) {
  const [top, second, third, fourth] = file.split("/");
  if (top !== "src") return { layer: top };
  if (second === "services" && fourth === "rules") return { layer: "rules" };
  return { layer: second, room: third };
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
/** Which domains of services each of them imports, and by which file. */
const domains = new Map();

/** The domains on the way from one of them back to itself, if the imports of this one lead there. */
function findRing(domain, way = []) {
  if (way.includes(domain)) return [...way.slice(way.indexOf(domain)), domain];
  for (const next of domains.get(domain)?.keys() ?? []) {
    const ring = findRing(next, [...way, domain]);
    if (ring) return ring;
  }
  // whoever else imports it need not look again
  domains.delete(domain);
  return undefined;
}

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
    if (from.layer !== "services" || to.layer !== "services" || from.room === to.room) continue;
    if (!domains.has(from.room)) domains.set(from.room, new Map());
    domains.get(from.room).set(to.room, `${file} imports ${path}`);
  }
}

const ring = [...domains.keys()].map((domain) => findRing(domain)).find(Boolean);
if (ring) {
  const steps = ring.slice(1).map((to, index) => domains.get(ring[index]).get(to));
  faults.push(`These services form a ring:\n  ${steps.join("\n  ")}`);
}

for (const fault of faults) console.error(fault);
if (faults.length > 0) process.exit(1);
console.log("Imports point the right way.");
