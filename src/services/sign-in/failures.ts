import { isRecord, messageOf, wordOf } from "../../base/text";
import { LateError } from "../../base/wait";
import { isLikelyTransientNetworkError } from "../cloud/rules/connection";
import { STORAGE_FULL } from "../identity/context";
import { isOnline } from "../platform/online";

/** Messages of the errors by which a sign-in ends although the password was right. */
export const NO_RECORD = "no-restaurant-doc";
export const NO_BRANCH = "missing-branch-code";

/** What the login card says. */
export interface LoginFailure {
  /** Under the password. */
  error: string;
  /** Above the fields, for what takes more than another try. */
  notice?: string;
}

export const RECONNECT: LoginFailure = {
  error: "No internet connection. Connect to the internet to sign in.",
  notice: "No internet connection. Connect to the internet to sign in.",
};

export const FULL: LoginFailure = { error: STORAGE_FULL };

const WRONG_CREDENTIALS = { error: "Wrong email or password" };

const FAILURES: Record<string, LoginFailure> = {
  "auth/user-not-found": WRONG_CREDENTIALS,
  "auth/wrong-password": WRONG_CREDENTIALS,
  "auth/invalid-email": { error: "Invalid email format" },
  "auth/too-many-requests": { error: "Too many attempts. Try again later." },
  [NO_RECORD]: {
    error: "This account has no restaurant record. Please contact support.",
    notice:
      "You are signed in, but no restaurant belongs to this account yet. Please contact support, who can set it up.",
  },
  [NO_BRANCH]: {
    error: "This account has no branch code configured. Please contact support.",
    notice: "The setup of this account is incomplete: its restaurant has no branch. Please contact support.",
  },
  [STORAGE_FULL]: FULL,
};

/** In the order that counts: a lost connection first, whatever else the error says. */
export function loginFailure(error: unknown): LoginFailure {
  // the device has a network, and nobody has to look at the router
  if (error instanceof LateError && isOnline()) return { error: "Login timeout. Please try again." };
  if (isLikelyTransientNetworkError(error)) {
    return { error: "No internet connection. Please check your internet and try again." };
  }
  return FAILURES[codeOf(error)] ?? FAILURES[messageOf(error)] ?? { error: "Login error. Try again." };
}

function codeOf(error: unknown): string {
  return isRecord(error) ? wordOf(error.code) : "";
}
