import { type FirebaseApp, FirebaseError, getApps, initializeApp } from "firebase/app";
import {
  type Auth,
  browserLocalPersistence,
  browserSessionPersistence,
  connectAuthEmulator,
  initializeAuth,
  setPersistence,
} from "firebase/auth";
import {
  connectFirestoreEmulator,
  type Firestore,
  type FirestoreSettings,
  initializeFirestore,
} from "firebase/firestore";
import { connectFunctionsEmulator, type Functions, getFunctions, httpsCallable } from "firebase/functions";
import { findMarkAround } from "../../base/marks-around";
import { recordOf } from "../../base/text";
import { MINUTE, SECOND } from "../../base/time";
import { readSettings } from "../platform/settings";
import { followCloudTime } from "./clock";
import { limitFirstAnswer } from "./first-answer";
import { keptSignIn } from "./kept-sign-in";
import { endTransactionsOnLeaving } from "./leaving";
import { fetchFromCloud, watchLine } from "./line";
import { databaseAddress, findLocalPictures, pageName, serviceHost, signInAddress } from "./local";
import type { AnswerOf, FunctionName, RequestOf } from "./rules/functions";

/** The screen's connections to the cloud, each made once, when first asked for. */
export interface Cloud {
  app: FirebaseApp;
  database: Firestore;
  auth: Auth;
  functions: Functions;
}

let cloud: Cloud | undefined;

/**
 * Connects the screen. A screen with settings of its own for the database (a copy kept for offline work) gives
 * them here, before anything else asks for the cloud: the kit takes none later.
 */
export function startCloud(databaseSettings: FirestoreSettings = {}): Cloud {
  cloud ??= connect(databaseSettings);
  return cloud;
}

export function getCloud(): Cloud {
  return startCloud();
}

export const NO_ANSWER = "The cloud does not answer. Check the internet connection, then try again.";

/** Calls a cloud function by name. Fails with the cloud's own message, which is fit for staff to read. */
export async function callFunction<Name extends FunctionName>(
  name: Name,
  request: RequestOf<Name>,
  limitMs = CALL_LIMIT,
): Promise<AnswerOf<Name>> {
  limits.set(name, limitMs);
  try {
    const timeout = limitMs + 10 * SECOND;
    const call = httpsCallable<RequestOf<Name>, AnswerOf<Name>>(getCloud().functions, name, { timeout });
    return (await call(request).catch((error) => callSignedInAnew(error, () => call(request)))).data;
  } catch (error) {
    // all that the kit says of a request that never arrived, or that no function answered
    if (error instanceof FirebaseError && /^(internal|deadline-exceeded|unavailable)$/.test(error.message)) {
      error.message = NO_ANSWER;
    }
    throw error;
  }
}

/**
 * The kit goes by the device's clock when it renews a sign-in. Once the cloud's own was put right, as after a power cut, that
 * can be an hour too late. Nothing was done yet, so the same can be asked again.
 */
async function callSignedInAnew<Answer>(error: unknown, call: () => Promise<Answer>): Promise<Answer> {
  const { currentUser } = getCloud().auth;
  if (!currentUser || recordOf(error).code !== "functions/unauthenticated") throw error;
  await currentUser.getIdToken(true).catch(() => {
    throw error;
  });
  return call();
}

/** For a page that is being left: the request outlives it, and nobody hears the answer. */
export async function callOnLeaving<Name extends FunctionName>(
  name: Name,
  request: RequestOf<Name>,
): Promise<void> {
  const { address, headers } = await addressOfFunction(name);
  await fetch(address, { method: "POST", headers, body: JSON.stringify({ data: request }), keepalive: true });
}

/** Where a function is called past the kit, and with what. */
interface FunctionAddress {
  address: string;
  headers: Record<string, string>;
}

export async function addressOfFunction(name: FunctionName): Promise<FunctionAddress> {
  const token = await getCloud().auth.currentUser?.getIdToken();
  const { firebase, localCloud } = readSettings();
  const project = firebase.projectId;
  const address = localCloud
    ? `${new URL(localCloud.address ?? location.origin).origin}/${project}/us-central1/${name}`
    : `https://us-central1-${project}.cloudfunctions.net/${name}`;
  return { address, headers: { authorization: `Bearer ${token}`, "content-type": "application/json" } };
}

const CALL_LIMIT = MINUTE;

/** By function: some take longer than others. */
const limits = new Map<string, number>();

/**
 * The kit gives up on a call without an answer and lets its request go on. Six of these hold all connections that a browser
 * opens to one host, and then nothing gets through any more, also when the cloud is back.
 */
function endSilentCalls(functions: Functions): Functions {
  const fetchImpl: typeof fetch = (address, options) =>
    fetchFromCloud(address, {
      ...options,
      signal: AbortSignal.timeout(limits.get(String(address).split("/").at(-1)!) ?? CALL_LIMIT),
    });
  return Object.assign(functions, { fetchImpl });
}

/** The kit asks a local cloud by http alone, which a page that came by https may not. This device's own print service it may. */
function upgradeRequests(): void {
  const policy = document.createElement("meta");
  policy.httpEquiv = "Content-Security-Policy";
  policy.content = "upgrade-insecure-requests";
  document.head.append(policy);
}

/**
 * Who signs in to this page from now on is signed in to it and its frames alone. The tab's store, which they share, outlives
 * the page: so nothing reads it but the frames of a page that says so.
 */
export async function keepSignInToPage(): Promise<void> {
  document.documentElement.dataset.signIn = "page";
  await setPersistence(getCloud().auth, browserSessionPersistence);
}

function connect(databaseSettings: FirestoreSettings): Cloud {
  const { firebase, localCloud, attestationSiteKey } = readSettings();
  endTransactionsOnLeaving();
  const app = getApps()[0] ?? initializeApp(firebase);
  const made = {
    app,
    // without the part for sign-in windows of other providers, which loads outside scripts at its start
    auth: initializeAuth(app, {
      persistence:
        findMarkAround("signIn") === "page"
          ? browserSessionPersistence
          : [keptSignIn, browserLocalPersistence],
    }),
    database: initializeFirestore(app, databaseSettings),
    functions: endSilentCalls(getFunctions(app)),
  };
  if (attestationSiteKey) {
    import("./attestation")
      .then(({ startAttestation }) => startAttestation(app, attestationSiteKey))
      .catch(console.warn);
  }
  if (localCloud) {
    if (location.protocol === "https:") upgradeRequests();
    const here = new URL(localCloud.address ?? location.origin);
    const { host, port } = databaseAddress(here, pageName(), localCloud);
    connectFirestoreEmulator(made.database, host, port);
    connectAuthEmulator(made.auth, signInAddress(), { disableWarnings: true });
    const functionsHost = serviceHost(here, pageName(), "functions");
    connectFunctionsEmulator(made.functions, functionsHost, Number(here.port || 80));
    findLocalPictures();
  }
  limitFirstAnswer(made.auth);
  followCloudTime(made.auth);
  void watchLine();
  return made;
}
