import { readdirSync, readFileSync } from "node:fs";
import { resolve } from "node:path";
import { build, defineConfig, type Plugin } from "vite";

/** Older applications of the restaurant load this one as a plain script: it shares no part with the pages. */
const forOlderApplications: Plugin = {
  name: "for-older-applications",
  apply: "build",
  async generateBundle() {
    const result = await build({
      configFile: false,
      logLevel: "warn",
      publicDir: false,
      build: {
        write: false,
        target: "es2022",
        lib: {
          entry: resolve(import.meta.dirname, "src/services/menu/outside/menu-bundle-cache.ts"),
          formats: ["iife"],
          name: "menuBundleCacheScript",
        },
      },
    });
    const [script] = [result].flat().flatMap((each) => ("output" in each ? each.output : []));
    if (script?.type !== "chunk") throw new Error("The script for older applications was not built.");
    this.emitFile({ type: "asset", fileName: "shared/menu-bundle-cache.js", source: script.code });
  },
};

const pages = resolve(import.meta.dirname, "pages");

/** Says so where a browser is too old: there the pages would stay empty, or stop in the middle of an order. */
const browserCheck: Plugin = {
  name: "browser-check",
  transformIndexHtml: () => [
    {
      tag: "script",
      children: readFileSync(resolve(pages, "browser-check.js"), "utf8"),
      injectTo: "head",
    },
  ],
};

export default defineConfig({
  root: pages,
  publicDir: resolve(pages, "public"),
  plugins: [browserCheck, forOlderApplications],
  resolve: { alias: { "/src": resolve(import.meta.dirname, "src") } },
  build: {
    outDir: resolve(import.meta.dirname, "dist/pages"),
    emptyOutDir: true,
    target: "es2022",
    rolldownOptions: {
      input: readdirSync(pages)
        .filter((file) => file.endsWith(".html"))
        .map((file) => resolve(pages, file)),
    },
  },
});
