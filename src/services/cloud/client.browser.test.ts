import { signOut } from "firebase/auth";
import { beforeAll, expect, test } from "vitest";
import { callFunction } from "./client";
import { type SignedInForTest, signInForTest } from "./test-cloud";

let own: SignedInForTest;

beforeAll(async () => {
  own = await signInForTest();
});

test("a screen calls the cloud under its account", async () => {
  const { branch, bossPin } = own;
  const answer = await callFunction("verifyEmployeePin", { branchCode: branch, pin: bossPin });
  expect(answer).toMatchObject({ valid: true, roleId: "boss" });
  await signOut(own.cloud.auth);
});
