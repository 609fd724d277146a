import { gate } from "../../../ui/content/page";
import { pickCards } from "../../../ui/controls/choices";
import { type Exits, exits } from "./exits";
import type { GateView } from "./gate";

/** For a page that needs no device, where nobody has said yet for which branch it works. */
export function branchesView(
  codes: readonly string[],
  on: Exits & { choose: (branch: string) => void },
): GateView {
  return {
    content: () =>
      gate({
        wide: true,
        title: "Select Branch",
        subtitle: "This page works for one branch at a time.",
        content: pickCards(
          codes.map((code) => ({ value: code, label: code, sign: "plate" })),
          on.choose,
        ),
        footer: exits(on),
      }),
  };
}
