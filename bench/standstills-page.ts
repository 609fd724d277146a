import type { Page } from "playwright";

/** What the browser records of its work, as far as it is asked for here. */
interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Microseconds: when it began, how long it took, and how much of the processor. */
  ts: number;
  dur?: number;
  tdur?: number;
  args: {
    name?: string;
    src_func?: string;
    data?: {
      startTime?: number;
      timeDeltas?: number[];
      cpuProfile?: { nodes?: ProfileNode[]; samples?: number[] };
    };
  };
}

/** A function, called by its parent. */
interface ProfileNode {
  id: number;
  parent?: number;
  callFrame: { functionName: string };
}

interface Standstill {
  ms: number;
  /** The functions in which most of it went by, the outermost first; for the browser's own work, what had it begin. */
  where: string;
}

/** Whatever else the browser can tell costs the page more time than this, and a minute of it is too long for one text. */
const CATEGORIES = ["toplevel", "disabled-by-default-v8.cpu_profiler"];
/** The page stands still while the browser begins to record it. */
const BEGINNING = 3_000;

/** Than a developer's processor, a counter's. */
const SLOWER = 4;

/** Prints them as they are on a counter. */
export async function tellStandstills(
  page: Page,
  when: string,
  during: () => Promise<unknown>,
): Promise<void> {
  // what was before is no part of it
  await page.requestGC();
  console.log(`${when}, at worst:`);
  for (const { ms, where } of await findStandstills(page, during)) {
    console.log(`${(ms * SLOWER).toFixed(0).padStart(6)} ms  ${where}`);
  }
}

/**
 * For how long the page could take no tap meanwhile, the worst first. What a task took of the processor says it also on
 * a busy machine, where clocks and a slowed browser do not.
 */
async function findStandstills(page: Page, during: () => Promise<unknown>): Promise<Standstill[]> {
  const session = await page.context().browser()!.newBrowserCDPSession();
  const events: TraceEvent[] = [];
  session.on("Tracing.dataCollected", ({ value }) => {
    const wanted = /^(ThreadControllerImpl::RunTask|Profile|ProfileChunk|thread_name)$/;
    events.push(...(value as unknown as TraceEvent[]).filter(({ name }) => wanted.test(name)));
  });
  await session.send("Tracing.start", {
    transferMode: "ReportEvents",
    traceConfig: { includedCategories: CATEGORIES, excludedCategories: ["*"] },
  });
  await page.waitForTimeout(BEGINNING);
  await during();
  const complete = new Promise((resolve) => session.once("Tracing.tracingComplete", resolve));
  await session.send("Tracing.end");
  await complete;
  await session.detach();

  const recordedFrom = events.reduce((first, { ts }) => Math.min(first, ts || first), Infinity);
  const begin = recordedFrom + BEGINNING * 1_000;
  const mains = events.filter(({ args }) => args.name === "CrRendererMain");
  const ofPage = events.filter(({ pid }) => mains.some((main) => main.pid === pid));
  const whereIn = readProfile(ofPage);
  return ofPage
    .filter(({ tdur, ts, tid }) => tdur && ts > begin && mains.some((main) => main.tid === tid))
    .sort((one, other) => (other.tdur ?? 0) - (one.tdur ?? 0))
    .slice(0, 5)
    .map(({ ts, dur = 0, tdur = 0, args }) => ({
      ms: tdur / 1_000,
      where: whereIn(ts, ts + dur) || `(${args.src_func})`,
    }));
}

/** Says for a span of time in which functions the page was. */
function readProfile(events: readonly TraceEvent[]): (from: number, until: number) => string {
  const nodes = new Map<number, ProfileNode>();
  const samples: { at: number; node: number }[] = [];
  let at = 0;
  for (const { name, args } of events) {
    const { startTime, timeDeltas = [], cpuProfile } = args.data ?? {};
    if (name === "Profile") at = startTime ?? 0;
    for (const node of cpuProfile?.nodes ?? []) nodes.set(node.id, node);
    cpuProfile?.samples?.forEach((node, index) => {
      at += timeDeltas[index] ?? 0;
      samples.push({ at, node });
    });
  }
  return (from, until) => {
    const inside = samples.filter((sample) => sample.at >= from && sample.at <= until);
    const counts = new Map<number, number>();
    for (const { node } of inside) {
      for (let id: number | undefined = node; id !== undefined; id = nodes.get(id)?.parent)
        counts.set(id, (counts.get(id) ?? 0) + 1);
    }
    return [...counts]
      .filter(([, count]) => count > inside.length / 2)
      .map(([id]) => nodes.get(id)!)
      .sort((one, other) => one.id - other.id)
      .map(({ callFrame }) => callFrame.functionName || "…")
      .filter((name) => !/^\((root|program)\)$/.test(name))
      .join(" > ");
  };
}
