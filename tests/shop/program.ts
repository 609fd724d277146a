import { resolve } from "node:path";
import { compileFunction } from "node:vm";
import { build, type Rolldown } from "vite";

const here = (file: string) => resolve(import.meta.dirname, file);

/** Where the real code ends. */
const STAND_INS = [
  { find: /^firebase\/.*/, replacement: here("cloud/kit.ts") },
  { find: /^node:(crypto|net|os|http|util)$/, replacement: here("cloud/node.ts") },
  { find: /^\.\.\/database$/, replacement: here("cloud/database.ts") },
  {
    find: /^.*\/(permissions\/shell-gate|overlays\/(dialog|toast|unsaved)|warning-banner)$/,
    replacement: here("screens/people.ts"),
  },
];

/** A program to be run any number of times, each time anew and with globals of its own. */
export type Program<Exports> = (globals: object) => Exports;

/** A module with all that it imports, so that two devices and the cloud live in one process and share nothing. */
export async function buildProgram<Exports>(entry: string): Promise<Program<Exports>> {
  const built = (await build({
    configFile: false,
    logLevel: "error",
    resolve: { alias: STAND_INS },
    build: {
      write: false,
      minify: false,
      lib: { entry: here(entry), formats: ["iife"], name: "program" },
      // the stand-ins have only what the steps reach
      rolldownOptions: { shimMissingExports: true },
    },
  })) as Rolldown.RolldownOutput[];
  const { code } = built[0]!.output[0];
  let run: ReturnType<typeof compileFunction> | undefined;
  return (globals) => {
    run ??= compileFunction(`${code}\nreturn program;`, Object.keys(globals), { filename: entry });
    return run(...Object.values(globals));
  };
}
