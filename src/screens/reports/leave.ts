import { isForGuests } from "../../services/devices/binding";
import { BESIDE, findOpeningPage } from "../../services/platform/open-page";
import { BACK_LATER, mayLoadPage } from "../../services/platform/served";

const isBeside = new URLSearchParams(location.search).has(BESIDE);

/** Outside the shell: nothing where somebody has opened the reports by hand. */
const page = findOpeningPage() ?? (isForGuests() ? "new-panel.html" : undefined);

export const hasWayBack = parent === window && (isBeside || page !== undefined);

/** Back to the screen that opened the reports. The browser's own Back leads no guest here again. */
export async function leaveReports(): Promise<void> {
  if (isBeside) close();
  if (closed || !page) return;
  if (await mayLoadPage(BACK_LATER)) location.replace(page);
}
