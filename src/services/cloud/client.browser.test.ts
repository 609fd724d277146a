/*
 * Checks through one signed-in account what the database's rules let it do, that a stored picture
 * still shows when its address has changed, and that a frame follows the page's sign-in. The
 * account is shared by the tests and signed out at the end of the last, so a test that needs it
 * has to come earlier.
 */
import { signOut } from "firebase/auth";
import { collection, deleteDoc, doc, getDoc, getDocs, setDoc } from "firebase/firestore";
import { beforeAll, expect, test } from "vitest";
import { callFunction } from "./client";
import { storePicture } from "./pictures";
import { type SignedInForTest, signInForTest } from "./test-cloud";

let own: SignedInForTest;

beforeAll(async () => {
  own = await signInForTest();
});

test("an account reads its own branches, and writes what screens write", async () => {
  const { branch, uid, cloud } = own;
  const at = (path: string) => doc(cloud.database, path);
  const order = `branches/${branch}/orders/1`;
  await setDoc(at(order), { total: 5 });
  await setDoc(at(`branches/${branch}/settings/config`), { taxRate: 9 }, { merge: true });
  expect((await getDoc(at(`restaurants/${uid}`))).exists()).toBe(true);
  expect((await getDocs(collection(cloud.database, `branches/${branch}/employees`))).size).toBe(1);

  // Functions, not promises: each attempt starts only when its turn comes, so none can be refused
  // before something waits for it.
  const refused: (() => Promise<unknown>)[] = [
    () => getDoc(at("branches/ELSEWHERE/settings/config")),
    () => getDocs(collection(cloud.database, "restaurants")),
    () => getDoc(at(`pins/${branch}`)),
    () => getDoc(at(`accounts/${uid}`)),
    () => setDoc(at(`branches/${branch}/employees/eve`), { roleId: "boss" }),
    () => setDoc(at(`restaurants/${uid}`), { branchCodes: ["ELSEWHERE"] }),
    () => deleteDoc(at(order)),
  ];
  // The code is compared because a lost connection would also reject, and would prove nothing
  // about rights.
  for (const attempt of refused) await expect(attempt()).rejects.toMatchObject({ code: "permission-denied" });
});

test("a picture shows on every device, whatever the address under which it was stored", async () => {
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>';
  const picture = new Blob([drawing], { type: "image/svg+xml" });
  const address = new URL(await storePicture(`kiosk-starter-photos/${own.branch}/1_a.svg`, picture));
  // The picture now has a port other than the one it was stored under. Its width stays 0 until it
  // has loaded, then becomes the 7 of the drawing.
  address.port = "9";
  const image = new Image();
  image.src = address.href;
  document.body.append(image);
  await expect.poll(() => image.naturalWidth).toBe(7);
});

test("all screens of a device share one sign-in, and one sign-out", async () => {
  const { bossPin, branch, cloud, setFaults, uid } = own;
  const heard: unknown[] = [];
  // Only the frame's own messages count, not others that reach this window. `frame` is assigned
  // further down, before any message can call this.
  addEventListener("message", ({ data, source }) => source === frame.contentWindow && heard.push(data));
  const frame = document.createElement("iframe");
  frame.srcdoc = `${document.getElementById("settings")!.outerHTML}
    <script type="module">
      import { getCloud } from "/src/services/cloud/client.ts";
      getCloud().auth.onAuthStateChanged((user) => parent.postMessage(user?.uid ?? "nobody", "*"));
    </script>`;
  document.body.append(frame);
  // The list must be exactly this, so a frame that first reported "nobody" would fail.
  await expect.poll(() => heard).toEqual([uid]);

  // by the cloud's clock, which was put right, the sign-in has run out
  const refuse = "Please sign in again.";
  // Only the first call is refused. `callFunction` then renews the token and asks once more, which
  // gets the real answer.
  await setFaults({ calls: [{ name: "verifyEmployeePin", refuse, code: "unauthenticated", times: 1 }] });
  const answer = await callFunction("verifyEmployeePin", { branchCode: branch, pin: bossPin });
  expect(answer).toMatchObject({ valid: true, roleId: "boss" });

  await signOut(cloud.auth);
  // One "nobody" follows the one uid: renewing the token did not count as another sign-in.
  await expect.poll(() => heard).toEqual([uid, "nobody"]);
});
