import { readdirSync } from "node:fs";
import { resolve } from "node:path";
import { defineConfig } from "vite";

const pages = resolve(import.meta.dirname, "pages");

export default defineConfig({
  root: pages,
  publicDir: resolve(pages, "public"),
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
