import { deleteApp, type FirebaseApp, initializeApp } from "firebase/app";
import {
  connectAuthEmulator,
  initializeAuth,
  inMemoryPersistence,
  signInWithEmailAndPassword,
} from "firebase/auth";
import { connectFunctionsEmulator, getFunctions, httpsCallable } from "firebase/functions";
import { afterAll, beforeAll, expect, test } from "vitest";
import { addRestaurant, startTestCloud } from "../../tests/local-cloud";
import type { RunningLocal } from "./start";

let cloud: RunningLocal;
const apps: FirebaseApp[] = [];

beforeAll(async () => {
  cloud = await startTestCloud();
});

afterAll(async () => {
  await Promise.all(apps.map(deleteApp));
  await cloud.close();
});

/** A device, with the real client kit. */
function device() {
  const app = initializeApp({ apiKey: "local", projectId: "corvanta-local" }, `device ${apps.length}`);
  apps.push(app);
  const auth = initializeAuth(app, { persistence: inMemoryPersistence });
  connectAuthEmulator(auth, cloud.address, { disableWarnings: true });
  const functions = getFunctions(app);
  connectFunctionsEmulator(functions, "localhost", cloud.port);
  return {
    auth,
    signIn: (email: string, password: string) => signInWithEmailAndPassword(auth, email, password),
    call: async (name: string, data: object = {}) =>
      (await httpsCallable(functions, name)(data)).data as Record<string, unknown>,
  };
}

test("sign-in tells the reasons of a refusal apart", async () => {
  const { email, password } = await addRestaurant(cloud.database);
  const { signIn } = device();
  const refusals = [
    ["nobody@example.com", password, "auth/user-not-found"],
    [email, "wrong", "auth/wrong-password"],
    ["no address", password, "auth/invalid-email"],
  ] as const;
  for (const [address, secret, code] of refusals) {
    await expect(signIn(address, secret)).rejects.toMatchObject({ code });
  }
  const { user } = await signIn(email.toUpperCase(), password);
  expect(user.email).toBe(email);
});
