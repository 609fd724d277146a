import { type FirebaseApp, getApps, initializeApp } from "firebase/app";
import { type Auth, connectAuthEmulator, getAuth } from "firebase/auth";
import { connectFirestoreEmulator, type Firestore, getFirestore } from "firebase/firestore";
import { connectFunctionsEmulator, type Functions, getFunctions, httpsCallable } from "firebase/functions";
import { readSettings } from "./settings";

/** The screen's connections to the cloud, each made once, when first asked for. */
export interface Cloud {
  app: FirebaseApp;
  database: Firestore;
  auth: Auth;
  functions: Functions;
}

let cloud: Cloud | undefined;

export function getCloud(): Cloud {
  cloud ??= connect();
  return cloud;
}

/** Calls a cloud function by name. Fails with the cloud's own message, which is fit for staff to read. */
export async function callFunction<Answer>(name: string, data: object): Promise<Answer> {
  return (await httpsCallable<object, Answer>(getCloud().functions, name)(data)).data;
}

function connect(): Cloud {
  const { firebase, localCloud } = readSettings();
  const app = getApps()[0] ?? initializeApp(firebase);
  const made = { app, database: getFirestore(app), auth: getAuth(app), functions: getFunctions(app) };
  if (localCloud) {
    const port = Number(location.port);
    connectFirestoreEmulator(made.database, location.hostname, port);
    connectAuthEmulator(made.auth, location.origin, { disableWarnings: true });
    connectFunctionsEmulator(made.functions, location.hostname, port);
  }
  return made;
}
