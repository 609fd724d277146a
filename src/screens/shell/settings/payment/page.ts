import { html } from "lit-html";
import type { OpenSettingsPage } from "../page";
import { feesSection } from "./fees";
import { readerSection } from "./reader";
import { sourceSection } from "./source";
import { typeSection } from "./type";
import "./payment.css";

/** How this device takes cards, and what the branch charges on top. */
export const paymentPage: OpenSettingsPage = (settings) => {
  const sections = [typeSection, feesSection, sourceSection, readerSection].map((open) => open(settings));
  return {
    content: () => html`${sections.map((section) => section.content())}`,
    end() {
      for (const section of sections) section.end?.();
    },
  };
};
