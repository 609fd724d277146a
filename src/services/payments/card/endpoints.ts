import { readText, writeText } from "../../../base/store";
import { messageOf, textOf } from "../../../base/text";
import { MINUTE, SECOND } from "../../../base/time";
import { delay, withLimit } from "../../../base/wait";
import { callFunction } from "../../cloud/client";
import { localAddress } from "../../cloud/local";
import { getDeviceSecret, getStoredDeviceId, saveDeviceSecret } from "../../devices/binding";
import { findRestaurantContext, findVisitedBranch } from "../../identity/context";
import { isOnline } from "../../platform/online";
import { readSettings } from "../../platform/settings";
import type { Reply } from "../rules/card/answers";
import {
  isPaymentTestModeEnabled,
  readCardpointTestConfig,
  resolveTestModeTerminalTarget,
} from "./test-mode";

/**
 * The functions behind a reader that the cloud drives. Their front door turns away every device of the project once too
 * many requests come in a short time, so they are spaced, and none is sent for a while after one was turned away.
 */
export interface CardRequest {
  name: string;
  method?: "GET" | "POST";
  branch: string;
  isTest: boolean;
  fields: Record<string, string | number | boolean>;
}

const MIN_GAP = SECOND / 2;
const PAUSE_WHEN_TURNED_AWAY = 2 * MINUTE;
/** The browser does not tell a request that was turned away from one that got lost. */
const PAUSE_AFTER_SILENCE = 45 * SECOND;

/**
 * By `performance.now()`: after the clock was set back an hour, a start would wait that long, and then light up the reader
 * for a guest who is gone.
 */
let sentAt = Number.NEGATIVE_INFINITY;
let pausedUntil = 0;

/**
 * Never fails: without `http` nobody knows whether the request has arrived. Only questions are repeated after a failure of
 * the server: it may hide a charge, which a second answer, that the device is refused, would make read as "none"; and a
 * second cancel could come late and end what the next guest pays.
 */
export async function callCards(request: CardRequest): Promise<Reply> {
  const reply = await sendOnce(request);
  if ((reply.http ?? 0) < 500 || request.method !== "GET") return reply;
  await delay(2 * SECOND + Math.random() * 500);
  return sendOnce(request);
}

async function sendOnce(request: CardRequest): Promise<Reply> {
  const now = performance.now();
  if (now < pausedUntil) return { http: 429, body: { ok: false, error: "RATE_LIMITED" } };
  const wait = Math.max(0, sentAt + MIN_GAP - now);
  sentAt = now + wait;
  await delay(wait);
  // the request would be lost here, and until the network is back the device would ask about a charge that nobody has made
  if (!isOnline()) return { http: 400, body: { ok: false, error: "NO_NETWORK" } };
  try {
    const response = await send(request);
    if (response.status === 429) pausedUntil = performance.now() + PAUSE_WHEN_TURNED_AWAY;
    return { http: response.status, body: await response.json().catch(() => undefined) };
  } catch (error) {
    // without a network nothing was turned away, and the next request may go out as soon as there is one
    if (navigator.onLine && !readSettings().localCloud) pausedUntil = performance.now() + PAUSE_AFTER_SILENCE;
    console.warn(`[PAYMENT] ${request.name} got no answer:`, messageOf(error));
    return {};
  }
}

function send({ name, method = "POST", branch, isTest, fields }: CardRequest): Promise<Response> {
  const sent = { ...fields, deviceId: getStoredDeviceId(), ...(branch && { branchCode: branch }) };
  const address = addressOf(isTest ? resolveTestModeTerminalTarget(name) : name);
  const authorization = `Bearer ${getDeviceSecret()}`;
  const isAsking = method === "GET";
  if (isAsking) {
    for (const [field, value] of Object.entries(sent)) address.searchParams.set(field, String(value));
  }
  const isPaying = isTest && name !== PING;
  const body = JSON.stringify({
    ...sent,
    ...(isPaying && { cardpointTestConfig: readCardpointTestConfig() }),
  });
  return fetch(address, {
    method,
    headers: { authorization, ...(!isAsking && { "content-type": "application/json" }) },
    ...(!isAsking && { body }),
  });
}

const PING = "terminalPing";
const PINGED_AT = "ps:terminalWarmPingAt:v1:";

let isWarming = false;

/** The next guest with a card then waits neither for this device's secret nor for functions that have gone to sleep. */
export async function prewarmTerminalDeviceSecret(): Promise<void> {
  if (isWarming || findVisitedBranch() || !areCardsSetUp() || getStoredDeviceId() === "") return;
  isWarming = true;
  try {
    if (await ensureDeviceSecret()) await ping();
  } catch {
    // the payment itself says what is wrong
  } finally {
    isWarming = false;
  }
}

/**
 * Wakes the functions, rarely and beside all other requests: this neither holds up a payment nor says anything about the
 * connection.
 */
async function ping(): Promise<void> {
  const key = PINGED_AT + getStoredDeviceId();
  const now = Date.now();
  const isWarm = Math.abs(now - Number(readText(key))) < 15 * MINUTE;
  if (isWarm || performance.now() < pausedUntil || !navigator.onLine) return;
  writeText(key, String(now));
  const branch = findRestaurantContext()?.branch ?? "";
  await send({ name: PING, branch, isTest: isPaymentTestModeEnabled(), fields: { warmup: true } });
}

export function areCardsSetUp(): boolean {
  return Boolean(readSettings().cardFunctions);
}

function addressOf(target: string): URL {
  if (/^https?:\/\//i.test(target)) return new URL(target);
  const { cardFunctions = "", localCloud } = readSettings();
  return new URL(
    cardFunctions.replace("{function}", target.toLowerCase()),
    localCloud ? localAddress() : location.href,
  );
}

let asking: Promise<boolean> | undefined;

/** Asks for the secret by which the functions know this device, and answers whether there is one. */
export async function ensureDeviceSecret(rotate = false): Promise<boolean> {
  if (!rotate && getDeviceSecret() !== "") return true;
  // of two secrets only one would count
  asking ??= askForSecret(rotate).finally(() => {
    asking = undefined;
  });
  return asking;
}

async function askForSecret(rotate: boolean): Promise<boolean> {
  const deviceId = getStoredDeviceId();
  if (deviceId === "") return false;
  for (const name of ["generateDeviceSecret", "createDeviceSecret"] as const) {
    try {
      const secret = textOf(
        (await withLimit(callFunction(name, { deviceId, ...(rotate && { rotate }) }), 8 * SECOND))
          .deviceSecret,
      );
      if (secret === "") continue;
      saveDeviceSecret(secret);
      return true;
    } catch (error) {
      console.warn(`[PAYMENT] ${name} failed:`, messageOf(error));
    }
  }
  return false;
}
