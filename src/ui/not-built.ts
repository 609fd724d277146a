import { render } from "lit-html";
import { pageState } from "./content/page-state";

/** In place of a screen that this version does not have yet. */
export function showNotBuilt(screen: string): void {
  const message = `${screen} is not part of this version yet.`;
  render(pageState({ state: "notBuilt", title: "Not here yet", message }), document.body);
}
