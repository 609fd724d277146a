import { html, type TemplateResult } from "lit-html";
import { findRestaurantContext } from "../../../services/identity/context";
import { getState } from "../state";
import { screenTools } from "./order-buttons";

/** Where a screen without a shell says which restaurant it is at, and keeps its tools. */
export function orderHeader(): TemplateResult {
  const { branch = "" } = findRestaurantContext() ?? {};
  return html`<b>Corvanta</b><span>${branch} · ${getState().viewId}</span>${screenTools()}`;
}
