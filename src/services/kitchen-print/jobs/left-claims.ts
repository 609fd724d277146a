import { readJson, remove, writeJson } from "../../../base/store";
import { recordOf, textOf } from "../../../base/text";
import { branchKey } from "../../identity/branch-key";

/**
 * The claims of tickets that were still waiting for their printer when a window was closed or loaded anew, by job: the next
 * window prints them. A power cut leaves no such word, and then somebody has to look whether a ticket came out.
 */
const keyOf = (deviceId: string) => `${branchKey("ps:claimsLeft:v1")}:${deviceId}`;

/** Some tickets were ended elsewhere: without a limit their claims would be handed on for ever. */
const MOST = 20;

export function leaveClaims(deviceId: string, claims: readonly (readonly [string, string])[]): void {
  if (claims.length > 0) writeJson(keyOf(deviceId), Object.fromEntries(claims.slice(-MOST)));
}

export function takeLeftClaims(deviceId: string): ReadonlyMap<string, string> {
  const claims = readJson(keyOf(deviceId), recordOf) ?? {};
  remove(keyOf(deviceId));
  return new Map(Object.entries(claims).map(([jobId, claimId]) => [jobId, textOf(claimId)]));
}
