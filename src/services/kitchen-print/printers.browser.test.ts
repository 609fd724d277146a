import { doc, getDocFromServer, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { branchCollection } from "../cloud/branch";
import { signInForTest } from "../cloud/test-cloud";
import { setAccount } from "../identity/context";
import { saveKitchenPrinters, takeKitchenPrinters } from "./printers";

test("a station that somebody else has added since this device last heard of the printers stays", async () => {
  const { uid, branch } = await signInForTest();
  setAccount({ uid, branch, branchCodes: [branch], record: {} });
  const [kitchen, bar, dessert] = ["Kitchen", "Bar", "Dessert"].map((name) => ({ id: name, name }));
  const settings = doc(branchCollection("settings"), "config");
  takeKitchenPrinters({ kitchenPrintV2Printers: [kitchen] });
  await setDoc(settings, { kitchenPrintV2Printers: [kitchen, dessert] });
  await saveKitchenPrinters([kitchen!, bar!]);
  const stored = (await getDocFromServer(settings)).get("kitchenPrintV2Printers");
  expect(stored.map(({ name }: { name: string }) => name)).toEqual(["Kitchen", "Bar", "Dessert"]);
});
