/*
 * Types into the login with real keys while the focus is moved by code, and then by somebody's own
 * click. The first must not split the password, the second must be obeyed.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { Credentials } from "../credentials";
import { createGate } from "./gate";
import { loginView } from "./login";

test("a password goes where it belongs when something else takes the focus, and nowhere else", async () => {
  // Stands for the screen behind the gate, to see later whether it gets its keys back.
  const screen = document.body.appendChild(document.createElement("input"));
  const gate = createGate(screen);
  const tried: Credentials[] = [];
  const logIn = async (credentials: Credentials) => {
    tried.push(credentials);
    return undefined;
  };
  const card = { title: "Till", subtitle: "", footer: "", atCounter: true };
  gate.show("login", (redraw) => loginView(card, logIn, redraw));
  const email = page.getByLabelText("Email").element() as HTMLInputElement;
  const password = page.getByLabelText("Password", { exact: true }).element() as HTMLInputElement;

  await userEvent.type(password, "se");
  email.focus();
  await userEvent.keyboard("cr");
  (document.activeElement as HTMLElement).blur();
  // "se", "cr" and "ett" less its last letter make "secret", so Backspace has to reach the
  // password, too.
  await userEvent.keyboard("ett{Backspace}");
  expect([email.value, password.value]).toEqual(["", "secret"]);

  await userEvent.click(page.getByText("Email"));
  await userEvent.keyboard(" me@example.com ");
  await userEvent.click(password);
  await userEvent.keyboard("{Enter}");
  expect(tried).toEqual([{ email: "me@example.com", password: "secret", remember: true }]);

  // Once the login is gone, keys must no longer be led to it.
  gate.open();
  screen.focus();
  await userEvent.keyboard("Front counter");
  expect(screen.value).toBe("Front counter");
});
