import type { TemplateResult } from "lit-html";
import { redraw, takeBrowserCart, useMenu } from "../edit/state";
import { hearRegister, startBrowser } from "./menu";
import { menuBrowser } from "./view";

let isStarted = false;

/** Takes the place of the order screen's menu, until that has come and no order is open. */
export function openBrowser(): () => TemplateResult {
  if (!isStarted) startBrowser((__nonce, payload) => takeBrowserCart({ __nonce, payload }), redraw);
  isStarted = true;
  useMenu(hearRegister);
  return menuBrowser;
}
