import { signOut } from "firebase/auth";
import { beforeAll, expect, test } from "vitest";
import { callFunction } from "./client";
import { type SignedInForTest, signInForTest } from "./test-cloud";

let own: SignedInForTest;

beforeAll(async () => {
  own = await signInForTest();
});

test("all screens of a device share one sign-in, and one sign-out", async () => {
  const { bossPin, branch, cloud, uid } = own;
  const heard: unknown[] = [];
  addEventListener("message", ({ data, source }) => source === frame.contentWindow && heard.push(data));
  const frame = document.createElement("iframe");
  frame.srcdoc = `${document.getElementById("settings")!.outerHTML}
    <script type="module">
      import { getCloud } from "/src/services/cloud/client.ts";
      getCloud().auth.onAuthStateChanged((user) => parent.postMessage(user?.uid ?? "nobody", "*"));
    </script>`;
  document.body.append(frame);
  await expect.poll(() => heard, { timeout: 10_000 }).toEqual([uid]);

  const answer = await callFunction("verifyEmployeePin", { branchCode: branch, pin: bossPin });
  expect(answer).toMatchObject({ valid: true, roleId: "boss" });

  await signOut(cloud.auth);
  await expect.poll(() => heard, { timeout: 10_000 }).toEqual([uid, "nobody"]);
});
