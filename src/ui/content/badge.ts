import { html, type TemplateResult } from "lit-html";
import { type SignName, sign } from "../signs";
import "./badge.css";

const BADGES = {
  paid: { sign: "circleCheck", text: "Paid" },
  unpaid: { sign: "circle", text: "Unpaid" },
  partlyPaid: { sign: "circleHalf", text: "Partly paid" },
  off: { sign: "circleMinus", text: "Disabled" },
  info: { sign: "info", text: "" },
} satisfies Record<string, { sign: SignName; text: string }>;

/** A state with its colour, its sign and its word: a colour alone says nothing to one in twelve men. */
export function badge(state: keyof typeof BADGES, text = BADGES[state].text): TemplateResult {
  return html`<span class="ui-badge ui-badge-${state}">${sign(BADGES[state].sign)}${text}</span>`;
}
