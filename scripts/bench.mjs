// Measures speed and memory: `npm run bench` runs every file of bench/, `npm run bench database` just that one.
import { readdirSync } from "node:fs";
import { join, parse } from "node:path";
import { installPackages, root, run, stop } from "./install.mjs";

installPackages();
const { build } = await import("vite");

// what ends in "page" is the part of a measurement that runs in the browser
const known = readdirSync(join(root, "bench"))
  .filter((file) => /(?<!page)\.ts$/.test(file))
  .map((file) => parse(file).name);
const wanted = process.argv.slice(2);
const unknown = wanted.find((name) => !known.includes(name));
if (unknown) stop(`There is no ${unknown} in bench/. There are: ${known.join(", ")}.`);

const outDir = join(root, "dist/bench");
for (const name of wanted.length > 0 ? wanted : known) {
  await build({
    root,
    configFile: false,
    logLevel: "error",
    build: { ssr: `bench/${name}.ts`, target: "node20", outDir, emptyOutDir: false },
  });
  console.log(`\n${name}`);
  if (!run(process.execPath, ["--expose-gc", join(outDir, `${name}.js`)]))
    stop(`The measurement ${name} failed.`);
}
