import { initializeApp } from "firebase/app";
import * as kit from "firebase/firestore";

/** A page with two screens that use the document database, for tests/database.test.ts. */

const address = new URL(location.href);
const longPolling = address.searchParams.has("longPolling");

function openScreen(name: string, localCache: kit.FirestoreLocalCache): kit.Firestore {
  const app = initializeApp({ projectId: "test", apiKey: "test" }, name);
  const database = kit.initializeFirestore(app, { localCache, experimentalForceLongPolling: longPolling });
  kit.connectFirestoreEmulator(database, address.hostname, Number(address.port), { mockUserToken: "ann" });
  return database;
}

const till = openScreen("till", kit.memoryLocalCache());
const board = openScreen("board", kit.persistentLocalCache());

/** Every change that the board was told, and what it shows. */
const heard: string[] = [];
let shown: string[] = [];

/** The first of them, as a query with a limit has it. */
let first: string[] = [];

const followed = kit.query(
  kit.collection(board, "branches/A/orders"),
  kit.where("branch", "==", "A"),
  kit.orderBy("createdAt", "desc"),
);
kit.onSnapshot(followed, (snapshot) => {
  for (const { type, doc } of snapshot.docChanges()) heard.push(`${type} ${doc.id} ${doc.get("total")}`);
  shown = snapshot.docs.map(({ id }) => id);
});
kit.onSnapshot(kit.query(followed, kit.limit(1)), ({ docs }) => {
  first = docs.map(({ id }) => id);
});

const page = { kit, till, board, heard, shown: () => shown, first: () => first };
export type Page = typeof page;
Object.assign(globalThis, { page });
