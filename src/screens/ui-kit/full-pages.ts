/*
 * Holds four sample pages with fixed contents and hands out one by its name. Each entry is a
 * function, so a page is built only when asked for, and anew each time. An unknown name gives
 * undefined, which draw in main.ts answers with the overview of pieces.
 */
import { html, type TemplateResult } from "lit-html";
import { notice } from "../../ui/content/card";
import { gate } from "../../ui/content/page";
import { pageState } from "../../ui/content/page-state";
import { button } from "../../ui/controls/button";
import { checkBox, pickCards } from "../../ui/controls/choices";
import { form, passwordField, textField } from "../../ui/controls/field";
import { showToast } from "../../ui/overlays/toast";

/**
 * For handlers with nothing to do here: what is typed or ticked is not stored.
 */
const nothingYet = () => {};

/**
 * "satisfies" checks each entry yet keeps the four key names, which the cast in fullPage relies
 * on. A Record annotation would widen them to string.
 */
const PAGES = {
  // Submitting the form shows the same toast whatever was typed.
  login: () =>
    gate({
      title: "Corvanta Desktop",
      subtitle: "Desktop Login",
      content: html`${notice("warn", "You were signed out on another device.")}
      ${form(
        () => showToast("Enter email and password", "error"),
        html`${textField({ label: "Email", name: "email", type: "email", value: "", autocomplete: "email", onInput: nothingYet })}
          ${passwordField({ label: "Password", name: "password", value: "", autocomplete: "current-password", onInput: nothingYet })}
          ${checkBox({ label: "Remember credentials on this device", checked: true, onChange: nothingYet })}
          ${button({ label: "Login", look: "main", large: true })}`,
      )}`,
      footer: "Works without the Internet once signed in",
    }),
  restaurants: () =>
    gate({
      wide: true,
      title: "Choose a restaurant",
      subtitle: "Amira Haddad",
      footer: button({ label: "Logout", look: "quiet", onTap: nothingYet }),
      content: pickCards(
        [
          { value: "1", label: "Corner Kitchen", hint: "MAIN, AIRPORT", sign: "plate" },
          { value: "2", label: "Harbour Grill", hint: "HARBOUR", sign: "plate" },
          { value: "3", label: "Noon Noodles", hint: "NOON-1, NOON-2, NOON-3", sign: "plate" },
        ],
        (value) => showToast(value),
      ),
    }),
  loading: () =>
    pageState({ state: "loading", title: "Opening the board", message: "Today's orders are being read." }),
  failed: () =>
    pageState({
      state: "failed",
      title: "The menu could not be read",
      message: "The network is away and this device has no copy yet. Connect it, then try again.",
      retry: () => location.reload(),
    }),
} satisfies Record<string, () => TemplateResult>;

/**
 * The name comes from the address, so only own keys count: "login" finds its page, while
 * "toString" would otherwise reach an inherited function.
 */
export function fullPage(name: string): TemplateResult | undefined {
  return Object.hasOwn(PAGES, name) ? PAGES[name as keyof typeof PAGES]() : undefined;
}
