import { resolve } from "node:path";
import { defineConfig } from "vite";

/** The local cloud as one program for Node.js; only lmdb, which carries a binary, stays outside. */
export default defineConfig({
  build: {
    ssr: true,
    target: "node20",
    outDir: resolve(import.meta.dirname, "dist/local"),
    emptyOutDir: true,
    rolldownOptions: {
      input: { main: resolve(import.meta.dirname, "local/main.ts") },
      output: { entryFileNames: "[name].js" },
    },
  },
  ssr: { noExternal: true, external: ["lmdb"] },
});
