/*
 * Sends a job as one JSON message over a new WebSocket and waits for one answer. Success, refusal,
 * connection error and timeout all resolve to a Sent, so the promise itself does not reject for
 * them.
 */
import { isRecord, textOf } from "../../../base/text";
import type { PrinterConfig } from "../rules/printer-config";
import { loadAddress } from "../settings-store";
import type { Permissions, Sent } from "./sent";

/** A print service of the restaurant's own, at an address that somebody has set. */

const LIMIT_MS = 5_000;

export function bridgeAddress(config: PrinterConfig): string {
  return textOf(config.wsUrl) || loadAddress("printerWsUrl");
}

/** Fails when the address is none. */
export function sendOverBridge(
  address: string,
  data: number[],
  { ipAddress, port }: PrinterConfig,
  permissions: Permissions,
): Promise<Sent> {
  // A malformed address throws here, before there is a promise, so the call itself must stand
  // inside the caller's try.
  const socket = new WebSocket(address);
  return new Promise((resolve) => {
    // Whichever event comes first decides: it stops the timer and closes the socket, and a later
    // resolve changes nothing.
    const end = (sent: Sent) => {
      clearTimeout(timer);
      socket.close();
      resolve(sent);
    };
    // Covers connecting and waiting for the answer together, and also ends a socket that closes
    // without a word.
    const timer = setTimeout(() => end({ success: false, error: "WebSocket timeout" }), LIMIT_MS);
    socket.onopen = () =>
      socket.send(JSON.stringify({ type: "print", ipAddress, port, data, ...permissions }));
    socket.onerror = () => end({ success: false, error: "WebSocket connection error" });
    socket.onmessage = ({ data: answer }) => end(readAnswer(answer));
  });
}

/**
 * Text that is no JSON, or lacks a success of exactly true, counts as a failure.
 */
function readAnswer(text: unknown): Sent {
  try {
    const answer: unknown = JSON.parse(String(text));
    if (isRecord(answer) && answer.success === true)
      return { success: true, message: "Print job sent via WebSocket" };
    return { success: false, error: (isRecord(answer) && textOf(answer.error)) || "WebSocket error" };
  } catch {
    return { success: false, error: "WebSocket error" };
  }
}
