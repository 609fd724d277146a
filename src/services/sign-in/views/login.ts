import { html, nothing } from "lit-html";
import { MINUTE } from "../../../base/time";
import { notice } from "../../../ui/content/card";
import { gate } from "../../../ui/content/page";
import { button } from "../../../ui/controls/button";
import { checkBox } from "../../../ui/controls/choices";
import { form, passwordField, textField } from "../../../ui/controls/field";
import { type Credentials, loadStoredDesktopCredentials } from "../credentials";
import type { LoginFailure } from "../failures";
import type { GateView } from "./gate";
import { guardPassword } from "./password-guard";

export interface LoginCard {
  title: string;
  subtitle: string;
  footer: string;
  /** It stands where many pass: the browser offers no stored passwords, and no field takes the focus by itself. */
  atCounter?: boolean;
  /** Above the fields, as long as no failure has more to say. */
  notice?: string;
  /** What is said to who has left out something. */
  whenEmpty?: string;
}

export interface LoginView extends GateView {
  fail(failure: LoginFailure | undefined): void;
  /** Whether somebody has typed into it just now, and has not handed it in yet. */
  isInUse(): boolean;
}

/** `logIn` answers why it failed, or nothing once the next step shows. */
export function loginView(
  {
    title,
    subtitle,
    footer,
    atCounter = false,
    notice: news = "",
    whenEmpty = "Enter email and password",
  }: LoginCard,
  logIn: (credentials: Credentials) => Promise<LoginFailure | undefined>,
  redraw: () => void,
): LoginView {
  const entry: Credentials = { email: "", password: "", remember: true };
  let failure: LoginFailure | undefined;
  let busy = false;
  let typedAt = Number.NEGATIVE_INFINITY;

  const fail = (next: LoginFailure | undefined) => {
    failure = next;
    redraw();
  };
  const submit = async () => {
    if (busy) return;
    const { email, password, remember } = entry;
    const credentials = { email: email.trim(), password: password.trim(), remember };
    if (credentials.email === "" || credentials.password === "") {
      fail({ error: whenEmpty });
      return;
    }
    busy = true;
    // a cloud that answers late may take the card away
    typedAt = Number.NEGATIVE_INFINITY;
    fail(undefined);
    const next = await logIn(credentials);
    if (!next) entry.password = "";
    busy = false;
    fail(next);
  };
  const fillIn = async () => {
    const { email, password, remember } = await loadStoredDesktopCredentials();
    entry.remember = remember;
    entry.email ||= email;
    entry.password ||= password;
    redraw();
  };

  const type = (typed: Partial<Credentials>) => {
    typedAt = performance.now();
    Object.assign(entry, typed);
  };
  const fields = () => html`${textField({
    label: "Email",
    name: "login-email",
    type: "email",
    value: entry.email,
    autocomplete: atCounter ? "off" : "email",
    onInput: (email) => type({ email }),
  })}
  ${passwordField({
    label: "Password",
    name: "login-password",
    value: entry.password,
    autocomplete: atCounter ? "off" : "current-password",
    onInput: (password) => type({ password }),
  })}
  ${checkBox({
    label: "Remember credentials on this device",
    checked: entry.remember,
    onChange: (remember) => Object.assign(entry, { remember }),
  })}
  ${button({ label: busy ? "Logging in..." : "Login", look: "main", large: true, busy })}
  <p class="gate-error" role="alert">${failure?.error}</p>`;

  return {
    fail,
    isInUse: () => !busy && performance.now() - typedAt < MINUTE,
    content() {
      const said = failure?.notice ?? news;
      return gate({
        title,
        subtitle,
        footer,
        content: html`${said ? notice("warn", said) : nothing}${form(submit, fields())}`,
      });
    },
    opened(host) {
      fillIn();
      if (!atCounter) host.querySelector("input")?.focus();
      return guardPassword(host.querySelector("form")!);
    },
  };
}
