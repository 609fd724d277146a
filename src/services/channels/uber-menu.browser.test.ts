/*
 * Sends a small menu to a store through prepareUberMenu and a test cloud, and compares again after
 * each sending to see that the store has it. The first test goes from a full upload to the update
 * of one dish; the second covers a refused upload and a price that cannot be read.
 */
import { expect, test } from "vitest";
import { signInForTest } from "../cloud/test-cloud";
import type { MenuDocument } from "../menu/rules/stock/stock-list";
import { getFirebaseCallableErrorMessage } from "./functions";
import { prepareUberMenu } from "./uber-menu";

const { branch, setFaults } = await signInForTest();
const view = { viewId: "main", systemType: "m2" };
const store = { branchCode: branch, storeId: `store of ${branch}` };

/**
 * Only the soup's price depends on the argument, so two calls differ in one item.
 */
const documentsAt = (price: number): MenuDocument[] =>
  [
    { id: "food", title: "Food", level: "category" },
    {
      id: "soup",
      title: "Soup",
      level: "level1",
      parentIds: ["food"],
      behavior: "ADD_TO_CART_DIRECT",
      price,
    },
  ].map((fields) => ({ path: fields.id, kind: "quickItem", id: fields.id, fields }));

test("a menu is sent once, then only what has changed", async () => {
  const first = await prepareUberMenu(documentsAt(4), view, store);
  expect(await first.compare()).toMatchObject({ requiresFullUpload: true, addedItemCount: 1 });
  expect(await first.upload()).toMatchObject({ status: 200 });
  expect(await first.compare()).toMatchObject({ hasChanges: false });
  first.close();

  // This relies on the store still holding the menu uploaded above: against it, only the price is
  // new.
  const next = await prepareUberMenu(documentsAt(5), view, store);
  expect(await next.compare()).toMatchObject({ requiresFullUpload: false, changedItemIds: ["soup"] });
  await next.update("soup");
  expect(await next.compare()).toMatchObject({ hasChanges: false });
  next.close();
});

test("a refusal comes with the platform's own words and number", async () => {
  const details = { uberBody: { message: "The store is closed for good." }, status: 409, requestId: "req_7" };
  await setFaults({ calls: [{ name: "uberUploadMenu", refuse: "internal", details }] });
  const menu = await prepareUberMenu(documentsAt(4), view, store);
  const failure = await menu
    .upload()
    .catch((error) => getFirebaseCallableErrorMessage(error, "Upload failed."));
  expect(failure).toBe("The store is closed for good. (HTTP 409 | request_id=req_7)");
  menu.close();
  // The fault is taken away again, so that it does not reach later calls.
  await setFaults({});

  // The price is read while the menu is prepared, so it fails before there is a publication to
  // close.
  await expect(prepareUberMenu(documentsAt("ask" as never), view, store)).rejects.toThrow(
    "Unreadable price: Soup",
  );
});
