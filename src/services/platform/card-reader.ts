import { randomUuid } from "../../base/ids";
import { messageOf, textOf } from "../../base/text";
import { onMessage, sendMessage } from "../frames/frames";
import { appWindow, findPlugin } from "./host";

/** The reader for cards as the Android app offers it, in one of several versions. */
export interface CardReader {
  pay: Operation;
  startPayment: Operation;
  processPayment: Operation;
  cancelPayment: Operation;
  cancel: Operation;
  getLocationServicesEnabled(request: object): Promise<{ enabled?: boolean; permissionGranted?: boolean }>;
  requestLocationPermission(request: object): Promise<{ granted?: boolean }>;
  openAppSettings(request: object): Promise<unknown>;
  openLocationSettings(request: object): Promise<unknown>;
}

type Operation = (request: object) => Promise<unknown>;

declare global {
  interface Window {
    StripeTerminalM2Bridge?: Partial<CardReader>;
  }
}

/**
 * Looked for each time: the app can add it after the page has started. A frame sees that there is one, and pays by
 * `askReader`.
 */
export function findCardReader(): Partial<CardReader> | undefined {
  const app = appWindow();
  const bridge = app.StripeTerminalM2Bridge;
  if (bridge?.pay) return bridge;
  const plugins = ["StripeTerminalM2", "M2Terminal", "StripeM2"].map((name) =>
    findPlugin<CardReader>(name, app),
  );
  return plugins.find((plugin) => plugin !== undefined) ?? bridge;
}

/** Takes a card payment on the reader, which answers in its own words. Only the top window can. */
async function payOnReader(payment: object): Promise<unknown> {
  const reader = needReader();
  if (reader.pay) return reader.pay(payment);
  if (reader.startPayment) return reader.startPayment(payment);
  if (reader.processPayment) return reader.processPayment(payment);
  throw new Error("pay() not supported by plugin");
}

async function cancelOnReader(): Promise<unknown> {
  const reader = needReader();
  if (reader.cancelPayment) return reader.cancelPayment({});
  if (reader.cancel) return reader.cancel({});
  throw new Error("cancel() not supported by plugin");
}

/** The same from wherever it is asked: a frame goes by the window around it. Whoever asks knows how long to wait. */
export function askReader(what: "pay" | "cancel", payment: Record<string, unknown>): Promise<unknown> {
  if (parent === window) return what === "pay" ? payOnReader(payment) : cancelOnReader();
  const reqId = `m2_${randomUuid()}`;
  return new Promise((resolve, reject) => {
    const stop = onMessage(() => [parent], {
      [`zuriz-ivere:m2-bridge:${what}:result`]: (answer: { reqId: string; data?: unknown }) => {
        if (answer.reqId !== reqId) return;
        stop();
        resolve(answer.data);
      },
      [`zuriz-ivere:m2-bridge:${what}:error`]: (answer: { reqId: string; error?: string }) => {
        if (answer.reqId !== reqId) return;
        stop();
        reject(new Error(answer.error || "M2 bridge error"));
      },
    });
    sendMessage(parent, `zuriz-ivere:m2-bridge:${what}`, { reqId, payload: what === "pay" ? payment : null });
  });
}

function needReader(): Partial<CardReader> {
  const reader = findCardReader();
  if (!reader) throw new Error("M2 plugin not available on this device.");
  return reader;
}

/** Lets these frames use the reader. There is no time limit here: whoever asks knows how long to wait. */
export function relayCardReader(frames: () => (Window | null | undefined)[]): () => void {
  const relay =
    <Type extends "zuriz-ivere:m2-bridge:pay" | "zuriz-ivere:m2-bridge:cancel">(
      type: Type,
      work: (payload: object) => Promise<unknown>,
    ) =>
    async ({ reqId, payload }: { reqId: string; payload: object | null }, sender: Window) => {
      const id = { reqId: textOf(reqId) };
      await work(payload ?? {}).then(
        (data) => sendMessage(sender, `${type}:result`, { ...id, data: data ?? {} }),
        (error) =>
          sendMessage(sender, `${type}:error`, { ...id, error: messageOf(error ?? "") || "bridge error" }),
      );
    };
  return onMessage(frames, {
    "zuriz-ivere:m2-bridge:pay": relay("zuriz-ivere:m2-bridge:pay", payOnReader),
    "zuriz-ivere:m2-bridge:cancel": relay("zuriz-ivere:m2-bridge:cancel", cancelOnReader),
  });
}
