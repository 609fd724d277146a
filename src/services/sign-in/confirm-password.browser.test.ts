/*
 * Answers the password dialog first wrongly, then rightly, and checks that the till's own sign-in
 * is untouched.
 */
import { expect, test } from "vitest";
import { signInForTest } from "../cloud/test-cloud";
import { confirmPassword } from "./confirm-password";

test("the password is checked beside the till's sign-in, which stays open to its restaurant", async () => {
  const own = await signInForTest();
  // Passing true fetches a new token, so the claim is the current one and not a cached copy.
  const session = async () => (await own.cloud.auth.currentUser!.getIdTokenResult(true)).claims.session;
  const before = await session();
  const answer = confirmPassword();
  const field = () => document.querySelector<HTMLInputElement>("input.ui-entry");
  await expect.poll(field).not.toBeNull();
  // requestSubmit fires the submit event that the dialog's form needs; submit would skip it.
  const enter = (password: string) => {
    field()!.value = password;
    field()!.dispatchEvent(new Event("input"));
    field()!.form!.requestSubmit();
  };
  enter("guessed");
  await expect.poll(() => document.body.textContent).toContain("Incorrect password.");
  enter(own.password);
  expect(await answer).toBe(true);
  expect(await session()).toBe(before);
});
