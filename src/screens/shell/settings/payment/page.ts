/*
 * Opens five sections with the same settings handle, draws them in the order of the list and
 * passes the end of the page on to them.
 */
import { html } from "lit-html";
import type { OpenSettingsPage } from "../page";
import { feesSection } from "./fees";
import { readerSection } from "./reader";
import { sourceSection } from "./source";
import { taxSection } from "./tax";
import { typeSection } from "./type";
import "./payment.css";

/** How this device takes cards, and what the branch adds to every order. */
export const paymentPage: OpenSettingsPage = (settings) => {
  const sections = [typeSection, taxSection, feesSection, sourceSection, readerSection].map((open) =>
    open(settings),
  );
  return {
    content: () => html`${sections.map((section) => section.content())}`,
    end() {
      // A section with nothing to stop has no `end`, hence the optional call.
      for (const section of sections) section.end?.();
    },
  };
};
