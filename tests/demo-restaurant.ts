import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { TestProject } from "vitest/node";
import { openDatabase } from "../local/database/database";
import { seedDemo } from "../local/demo/seed";

declare module "vitest" {
  interface ProvidedContext {
    /** A folder with the database of the demo restaurant. */
    demo: string;
  }
}

/** Runs before the journeys: making the demo restaurant takes seconds, and most of them begin with it. */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), "demo-"));
  const database = await openDatabase(folder);
  await seedDemo({ database, now: Date.now() });
  await database.close();
  project.provide("demo", folder);
  return () => rm(folder, { recursive: true, force: true });
}
