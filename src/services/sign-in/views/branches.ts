import { gate } from "../../../ui/content/page";
import { button } from "../../../ui/controls/button";
import { pickCards } from "../../../ui/controls/choices";
import type { GateView } from "./gate";

/** For a device of which nobody knows yet where it stands. */
export function branchesView(
  codes: readonly string[],
  on: { choose: (branch: string) => void; logOut: () => void },
): GateView {
  return {
    content: () =>
      gate({
        wide: true,
        title: "Select Branch",
        subtitle: "This device will work for the branch that you choose.",
        content: pickCards(
          codes.map((code) => ({ value: code, label: code, sign: "plate" })),
          on.choose,
        ),
        footer: button({ label: "Logout", look: "quiet", onTap: on.logOut }),
      }),
  };
}
