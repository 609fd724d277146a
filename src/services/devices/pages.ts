import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";

/** Why a screen cannot be opened. Only those that were installed here are, whatever other restaurants have. */
export const NOT_INSTALLED = "This screen is not installed here.";

/** Which of these pages do not stand beside this one. Without an answer none counts as missing. */
export async function findMissingPages(pages: readonly string[]): Promise<ReadonlySet<string>> {
  const missing = new Set<string>();
  await Promise.all(
    [...new Set(pages)].map(async (page) => {
      const answer = await withLimit(fetch(page, { method: "HEAD" }), 3 * SECOND).catch(() => undefined);
      if (answer?.status === 404) missing.add(page);
    }),
  );
  return missing;
}
