// Checks that imports point one way only: pages → screens → services → ui → base, and local → rules and base. The
// domains of services form no ring either, nor do files; the rules of services are one layer below all of them.
import { existsSync, readdirSync, readFileSync } from "node:fs";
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
/** The same of files. What is loaded only when it is needed may lead back. */
const files = new Map();

function note(places, from, to, how) {
  if (!places.has(from)) places.set(from, new Map());
  places.get(from).set(to, how);
}

/** The places on the way from one of them back to itself, if the imports of this one lead there. */
function findRing(places, place, way = []) {
  if (way.includes(place)) return [...way.slice(way.indexOf(place)), place];
  for (const next of places.get(place)?.keys() ?? []) {
    const ring = findRing(places, next, [...way, place]);
    if (ring) return ring;
  }
  // whoever else imports it need not look again
  places.delete(place);
  return undefined;
}

for (const file of [...sources("src"), ...sources("local")]) {
  const from = placeOf(file);
  // a test may stand on anything: the real cloud for a service, a service for a rule
  if (!(from.layer in MAY_IMPORT) || /\.test\.ts$/.test(file)) continue;
  const text = readFileSync(join(root, file), "utf8");
  for (const [, lazy, target] of text.matchAll(/(?:from|import)\s*(\(?)\s*["'](\.[^"']+)["']/g)) {
    const named = relative(root, resolve(root, dirname(file), target));
    const path = existsSync(join(root, named, "index.ts")) ? `${named}/index` : named;
    if (!lazy) note(files, file, `${path}.ts`, `${file} imports ${path}`);
    const to = placeOf(path);
    const otherScreen = from.layer === "screens" && to.layer === "screens" && from.room !== to.room;
    if (!MAY_IMPORT[from.layer].includes(to.layer) || otherScreen)
      faults.push(`${file} must not import ${path}`);
    if (from.layer !== "services" || to.layer !== "services" || from.room === to.room) continue;
    note(domains, from.room, to.room, `${file} imports ${path}`);
  }
}

for (const [name, places] of Object.entries({ services: domains, files })) {
  const ring = [...places.keys()].map((place) => findRing(places, place)).find(Boolean);
  if (!ring) continue;
  const steps = ring.slice(1).map((to, index) => places.get(ring[index]).get(to));
  faults.push(`These ${name} form a ring:\n  ${steps.join("\n  ")}`);
}

for (const fault of faults) console.error(fault);
if (faults.length > 0) process.exit(1);
console.log("Imports point the right way.");
