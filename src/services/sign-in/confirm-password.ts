import { EmailAuthProvider, reauthenticateWithCredential } from "firebase/auth";
import { messageOf, recordOf, textOf } from "../../base/text";
import { askSecret } from "../../ui/overlays/dialog";
import { getCloud, NO_ANSWER } from "../cloud/client";
import { isLikelyTransientNetworkError } from "../cloud/rules/connection";
import { getChosenRestaurant } from "../identity/context";
import { openRestaurant } from "./manager-session";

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
        await reauthenticateWithCredential(user, EmailAuthProvider.credential(email, entry));
        // it is a new sign-in, to which a manager's restaurant has to be opened again
        if (getChosenRestaurant() !== "") await openRestaurant(getChosenRestaurant());
        return undefined;
      } catch (error) {
        return failureText(error);
      }
    },
  });
  if (password === undefined) return false;
  await user.getIdToken(true).catch(() => undefined);
  return true;
}

function failureText(error: unknown): string {
  const code = textOf(recordOf(error).code);
  if (/wrong-password|invalid-credential|invalid-login-credentials/.test(code)) return "Incorrect password.";
  if (code.includes("too-many-requests")) return "Too many failed attempts. Please try again later.";
  return isLikelyTransientNetworkError(error) ? NO_ANSWER : messageOf(error);
}
