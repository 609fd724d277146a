/*
 * Tries `sendMessage` and `onMessage` between real frames: who is heard, how soon, and whose
 * objects arrive. A plain frame shares this page's origin; one sandboxed without
 * `allow-same-origin` does not.
 */
import { expect, test } from "vitest";
import { onMessage, sendMessage } from "./frames";

test("a message counts only from the expected window of this origin", async () => {
  const [known, stranger, foreign] = [1, 2, 3].map(() =>
    document.body.appendChild(document.createElement("iframe")),
  );
  // a page without an origin of ours, as a menu picture's host could show one
  foreign!.sandbox.add("allow-scripts");
  foreign!.srcdoc = `<script>parent.postMessage({ type: "m2:done", orderId: "foreign" }, "*")</script>`;
  const heard: unknown[] = [];
  // `foreign` is named as a sender, so only its origin can keep it out; `stranger` has the right
  // origin but is not named.
  const stop = onMessage(() => [known!.contentWindow, foreign!.contentWindow], {
    "m2:done": (message) => heard.push(message.orderId),
  });
  // Run inside the frame, so that the frame and not this window is the message's `source`.
  const say = (frame: HTMLIFrameElement, orderId: string) =>
    (frame.contentWindow as unknown as { eval(code: string): void }).eval(
      `parent.postMessage({ type: "m2:done", orderId: "${orderId}" }, "*")`,
    );
  await new Promise((resolve) => {
    foreign!.onload = resolve;
  });
  // Speaks before `known`, so its message has already been passed over once "known" is heard.
  say(stranger!, "stranger");
  say(known!, "known");
  await expect.poll(() => heard).toEqual(["known"]);
  stop();
});

test("what is told has been heard when the next line runs, and is the other window's own", () => {
  const { contentWindow } = document.body.appendChild(document.createElement("iframe"));
  const view = contentWindow as Window & typeof globalThis;
  const heard: MessageEvent[] = [];
  view.addEventListener("message", (event) => heard.push(event));
  const items = [{ name: "Soup" }];
  sendMessage(view, "zuriz-ivere-v2:order-edit-optimistic", { items });
  const [{ data, origin, source } = {} as MessageEvent] = heard;
  expect([data.items[0].name, origin, source]).toEqual(["Soup", location.origin, window]);
  // Each window has an `Array` of its own, so this holds only for a copy made by
  // `view.structuredClone`.
  expect(data.items).toBeInstanceOf(view.Array);
});

test("a page of another origin never gets a message", async () => {
  const frame = document.createElement("iframe");
  frame.sandbox.add("allow-scripts");
  frame.srcdoc = `<script>onmessage = () => parent.postMessage("got it", "*")</script>`;
  const loaded = new Promise((resolve) => {
    frame.onload = resolve;
  });
  document.body.append(frame);
  await loaded;
  let leaked = false;
  addEventListener("message", ({ data }) => {
    leaked ||= data === "got it";
  });
  // `reach` finds no window of this origin, so the message goes through the browser, which drops
  // it for another origin.
  sendMessage(frame.contentWindow, "m2:done", {});
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(leaked).toBe(false);
});
