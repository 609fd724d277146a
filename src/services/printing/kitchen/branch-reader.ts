import { MINUTE, SECOND } from "../../../base/time";

/** Something of the branch that prints need, read from the cloud now and then and never while a ticket waits. */
interface BranchReader<Value> {
  /** What is known. Starts a reading in the background when that is due. */
  latest(branch: string): Value | undefined;
  /** The same, after the branch's first reading on this screen. */
  settled(branch: string): Promise<Value | undefined>;
}

const CURRENT_FOR = 5 * MINUTE;
/** After a reading that found nothing, which is what happens without a network. */
const RETRY_AFTER = 30 * SECOND;

/** `read` can tell what the device has kept, which counts until it ends. */
export function createBranchReader<Value>(
  read: (branch: string, tellKept: (value: Value | undefined) => void) => Promise<Value | undefined>,
): BranchReader<Value> {
  let known: { branch: string; value?: Value } = { branch: "" };
  let first: Promise<void> = Promise.resolve();
  let dueAt = 0;

  async function refresh(): Promise<void> {
    const asked = known;
    dueAt = performance.now() + RETRY_AFTER;
    const tellKept = (value: Value | undefined) => Object.assign(asked, { value: asked.value ?? value });
    const value = await read(asked.branch, tellKept).catch(() => undefined);
    if (asked !== known || value === undefined) return;
    asked.value = value;
    dueAt = performance.now() + CURRENT_FOR;
  }

  function latest(branch: string): Value | undefined {
    if (branch !== known.branch) {
      known = { branch };
      first = refresh();
    } else if (branch !== "" && performance.now() >= dueAt) void refresh();
    return known.value;
  }

  return {
    latest,
    async settled(branch) {
      latest(branch);
      await first;
      return known.branch === branch ? known.value : undefined;
    },
  };
}
