import { createHmac, randomBytes } from "node:crypto";
import { textOf } from "../../src/base/text";
import { staffApprovers } from "../access/staff-changes";
import type { Database } from "../database/types";
import type { Caller } from "../functions/types";
import { type Account, branchesOf, findAccount } from "./accounts";
import { ENDED_SESSIONS, isSameHash, KEYS } from "./secrets";

const LIFETIME_SECONDS = 3_600;

/** Issues and reads the signed tokens that the client kit sends along. */
export interface Tokens {
  /** The answer to a sign-in. */
  signIn(account: Account): IssuedTokens;
  /** The answer to a refresh; nothing when the token is forged, or its sign-in or account has ended. */
  refresh(refreshToken: string): IssuedTokens | undefined;
  /** Who a request comes from; nothing when the token is forged or expired, or its sign-in or account has ended. */
  readToken(idToken: string | undefined): Caller | undefined;
  /** Whose sign-in a token belongs to, also when the token itself is out of date. */
  findAccount(idToken: string): Account | undefined;
}

interface IssuedTokens {
  uid: string;
  idToken: string;
  refreshToken: string;
  expiresIn: string;
}

/** One sign-in on one device: both its tokens carry it, over every refresh. */
interface Session {
  session: string;
  auth_time: number;
  /** Of the password that it was made with. Any clock may be wrong. */
  passwordMark: string | undefined;
}

interface Payload extends Session {
  use: "id" | "refresh";
  sub: string;
  exp?: number;
  [claim: string]: unknown;
}

export async function openTokens(database: Database, project: string, now: () => number): Promise<Tokens> {
  const key = await signingKey(database);
  const sign = (text: string) => createHmac("sha256", key).update(text).digest("base64url");

  const write = (payload: Payload) => {
    const text = `${encode({ alg: "HS256", typ: "JWT" })}.${encode(payload)}`;
    return `${text}.${sign(text)}`;
  };
  const read = (token: string, use: Payload["use"]): Payload | undefined => {
    const end = token.lastIndexOf(".");
    if (end < 0 || !isSameHash(sign(token.slice(0, end)), token.slice(end + 1))) return undefined;
    const payload = decode(token.slice(token.indexOf(".") + 1, end));
    return payload.use === use ? payload : undefined;
  };

  /** Nothing when the account is gone, or the sign-in has ended. */
  const accountOf = ({ sub, session, passwordMark }: Payload): Account | undefined => {
    const account = findAccount(database, sub);
    const isCurrent = account && passwordMark === account.passwordMark;
    return isCurrent && !database.get(`${ENDED_SESSIONS}/${session}`) ? account : undefined;
  };

  const issue = (account: Account, { session, auth_time, passwordMark }: Session): IssuedTokens => {
    const { uid, email, claims, scopes } = account;
    const seconds = Math.floor(now() / 1_000);
    const scope = scopes[session] && branchesOf(database, account, session);
    const idToken = write({
      ...claims,
      ...(scope ? { managerBranchCodes: scope } : {}),
      use: "id",
      session,
      passwordMark,
      iss: `https://securetoken.google.com/${project}`,
      aud: project,
      auth_time,
      iat: seconds,
      exp: seconds + LIFETIME_SECONDS,
      sub: uid,
      user_id: uid,
      email,
      email_verified: true,
      firebase: { identities: { email: [email] }, sign_in_provider: "password" },
    });
    const refreshToken = write({ use: "refresh", sub: uid, session, auth_time, passwordMark });
    return { uid, idToken, refreshToken, expiresIn: String(LIFETIME_SECONDS) };
  };

  return {
    signIn(account) {
      const session = randomBytes(12).toString("base64url");
      const { passwordMark } = account;
      return issue(account, { session, auth_time: Math.floor(now() / 1_000), passwordMark });
    },
    refresh(refreshToken) {
      const payload = read(refreshToken, "refresh");
      const account = payload && accountOf(payload);
      return account && issue(account, payload);
    },
    readToken(idToken) {
      const payload = idToken === undefined ? undefined : read(idToken, "id");
      const account = payload && accountOf(payload);
      if (!account || payload.exp! * 1_000 < now()) return undefined;
      const { uid, email } = account;
      return {
        uid,
        email,
        claims: payload,
        branches: branchesOf(database, account, payload.session),
        staffApprovers: staffApprovers(database, payload.session, now()),
      };
    },
    findAccount(idToken) {
      const payload = read(idToken, "id");
      return payload && accountOf(payload);
    },
  };
}

/** Made once for a data folder, so that devices stay signed in over a restart. */
async function signingKey(database: Database): Promise<string> {
  const path = `${KEYS}/tokens`;
  const stored = textOf(database.get(path)?.fields.key);
  if (stored !== "") return stored;
  const key = randomBytes(32).toString("base64url");
  await database.transaction((transaction) => transaction.set(path, { key }));
  return key;
}

function encode(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString("base64url");
}

/** Only called with what this server has signed. */
function decode(text: string): Payload {
  return JSON.parse(Buffer.from(text, "base64url").toString("utf8"));
}
