import { render } from "lit-html";
import { pageState } from "./content/page-state";

/** Says it of a screen, or of a part that only its button stands for. */
export const notBuiltText = (part: string) => `${part} is not part of this version yet.`;

/** In place of a screen that this version does not have yet. */
export function showNotBuilt(screen: string): void {
  render(
    pageState({ state: "notBuilt", title: "Not here yet", message: notBuiltText(screen) }),
    document.body,
  );
}
