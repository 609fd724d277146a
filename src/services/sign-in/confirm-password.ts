import { deleteApp, initializeApp } from "firebase/app";
import {
  connectAuthEmulator,
  initializeAuth,
  inMemoryPersistence,
  signInWithEmailAndPassword,
} from "firebase/auth";
import { randomUuid } from "../../base/ids";
import { messageOf, recordOf, textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { askSecret } from "../../ui/overlays/dialog";
import { getCloud, NO_ANSWER } from "../cloud/client";
import { signInAddress } from "../cloud/local";
import { isLikelyTransientNetworkError } from "../cloud/rules/connection";

/**
 * For what a PIN is too little: whoever is signed in types the account's password once more. No when he cancels; what is
 * wrong with the password stands in the dialog.
 */
export async function confirmPassword(): Promise<boolean> {
  const user = getCloud().auth.currentUser;
  if (!user) throw new Error("Please login first.");
  const { email } = user;
  if (!email) throw new Error("Signed-in account has no email.");
  const password = await askSecret({
    title: "Security check",
    message: `Enter password for ${email} to continue:`,
    emptyText: "Password is required.",
    async work(entry) {
      try {
        await withLimit(checkPassword(email, entry), 10 * SECOND, NO_ANSWER);
        return undefined;
      } catch (error) {
        return failureText(error);
      }
    },
  });
  return password !== undefined;
}

/**
 * By a sign-in of its own, which nothing keeps. A new one for this device would be closed to a manager's restaurant, and what
 * its tills send refused.
 */
async function checkPassword(email: string, password: string): Promise<void> {
  const { app, auth } = getCloud();
  const other = initializeApp(app.options, `password:${randomUuid()}`);
  try {
    const otherAuth = initializeAuth(other, { persistence: inMemoryPersistence });
    if (auth.emulatorConfig) {
      connectAuthEmulator(otherAuth, signInAddress(), { disableWarnings: true });
    }
    await signInWithEmailAndPassword(otherAuth, email, password);
  } finally {
    await deleteApp(other);
  }
}

function failureText(error: unknown): string {
  const code = textOf(recordOf(error).code);
  if (/wrong-password|invalid-credential|invalid-login-credentials/.test(code)) return "Incorrect password.";
  if (code.includes("too-many-requests")) return "Too many failed attempts. Please try again later.";
  return isLikelyTransientNetworkError(error) ? NO_ANSWER : messageOf(error);
}
