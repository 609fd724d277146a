import { recordOf, textOf } from "../../src/base/text";
import { MINUTE } from "../../src/base/time";
import type { Database } from "../database/types";
import { type Call, LONGEST_OF_STRANGERS, readJson, type Service, senderOf, sendJson } from "../http";
import { type Account, findAccountByEmail, isPassword } from "./accounts";
import type { Tokens } from "./tokens";

const ACCOUNTS_PATH = "/identitytoolkit.googleapis.com/v1/accounts:";
/** Anybody may ask it. Screens do to see whether the cloud answers. */
const PROJECT_PATH = "/identitytoolkit.googleapis.com/v1/projects";
const TOKEN_PATH = "/securetoken.googleapis.com/v1/token";

/** So many wrong passwords in a row close an account's sign-in for a minute, to the device that they came from. */
const MAX_ATTEMPTS = 10;

/**
 * Signing in with e-mail and password, as the client kit asks for it. The kit turns the texts of refusals into
 * its own codes, and signs the device out on any that is not a failed connection.
 */
export function authService(database: Database, tokens: Tokens, now: () => number): Service {
  const attempts = new Map<string, { count: number; last: number }>();

  async function signIn(email: string, password: string, sender: string): Promise<object> {
    if (!/^[^\s@]+@[^\s@]+$/.test(email.trim())) throw new AuthRefusal("INVALID_EMAIL");
    if (password === "") throw new AuthRefusal("MISSING_PASSWORD");
    const account = findAccountByEmail(database, email);
    if (!account) throw new AuthRefusal("EMAIL_NOT_FOUND");
    const key = `${account.uid} ${sender}`;
    const { count, last } = attempts.get(key) ?? { count: 0, last: 0 };
    // a clock that was set back must not close it until it has caught up
    if (count >= MAX_ATTEMPTS && Math.abs(now() - last) < MINUTE)
      throw new AuthRefusal("TOO_MANY_ATTEMPTS_TRY_LATER");
    // counted before the password is looked at, so that many at once do not count as one
    attempts.set(key, { count: count + 1, last: now() });
    if (!(await isPassword(database, account.uid, password))) throw new AuthRefusal("INVALID_PASSWORD");
    attempts.delete(key);
    return { localId: account.uid, email: account.email, registered: true, ...tokens.signIn(account) };
  }

  function lookUp(idToken: string): object {
    // the kit signs a device out on a refusal, also when this machine's clock was just set and the token is merely old
    const account = tokens.findAccount(idToken);
    if (!account) throw new AuthRefusal("TOKEN_EXPIRED");
    return { users: [toUser(account)] };
  }

  function refresh(form: string): object {
    const issued = tokens.refresh(new URLSearchParams(form).get("refresh_token") ?? "");
    if (!issued) throw new AuthRefusal("TOKEN_EXPIRED");
    return {
      id_token: issued.idToken,
      access_token: issued.idToken,
      refresh_token: issued.refreshToken,
      expires_in: issued.expiresIn,
      token_type: "Bearer",
      user_id: issued.uid,
    };
  }

  async function handle(call: Call): Promise<object> {
    const { url } = call;
    if (url.pathname === PROJECT_PATH) return { authorizedDomains: [] };
    const body = await call.text(LONGEST_OF_STRANGERS);
    if (url.pathname === TOKEN_PATH) return refresh(body);
    const data = recordOf(readJson(body));
    const operation = url.pathname.slice(ACCOUNTS_PATH.length);
    if (operation === "signInWithPassword") {
      return signIn(textOf(data.email), String(data.password ?? ""), senderOf(call));
    }
    if (operation === "lookup") return lookUp(textOf(data.idToken));
    throw new AuthRefusal("OPERATION_NOT_ALLOWED");
  }

  return {
    name: "auth",
    takes: ({ url }) =>
      url.pathname.startsWith(ACCOUNTS_PATH) || [PROJECT_PATH, TOKEN_PATH].includes(url.pathname),
    async answer(call) {
      try {
        sendJson(call.response, 200, await handle(call));
      } catch (error) {
        if (!(error instanceof AuthRefusal)) throw error;
        sendJson(call.response, 400, { error: { code: 400, message: error.message } });
      }
    },
  };
}

class AuthRefusal extends Error {}

function toUser({ uid, email, createdAt }: Account): object {
  return {
    localId: uid,
    email,
    emailVerified: true,
    createdAt: String(createdAt),
    providerUserInfo: [{ providerId: "password", rawId: email, email }],
  };
}
