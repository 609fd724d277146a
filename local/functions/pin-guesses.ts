import { textOf } from "../../src/base/text";
import { MINUTE } from "../../src/base/time";
import { signedIn } from "./caller";
import type { FunctionContext } from "./types";

/** Without a limit, a device finds any short PIN within two minutes. */
const MOST_GUESSES = 10;
export const TOO_MANY_GUESSES = "Too many PINs were tried. Wait a minute, then try again.";

interface Guesses {
  minute: number;
  count: number;
}

/** By sign-in: a guest who plays with the kiosk's PIN must not keep the counter from using its own. */
const guesses = new Map<string, Guesses>();

/**
 * Counts a PIN as a guess before it is looked at, so that many at once do not count as one. Nothing when there were
 * too many within the minute; otherwise the count, from which a right PIN is taken off again.
 */
export function countGuess(context: FunctionContext): Guesses | undefined {
  const { uid, claims } = signedIn(context);
  const device = `${uid} ${textOf(claims.session)}`;
  const minute = Math.floor(context.now() / MINUTE);
  const known = guesses.get(device);
  const current = known?.minute === minute ? known : { minute, count: 0 };
  guesses.set(device, current);
  if (current.count >= MOST_GUESSES) return undefined;
  current.count++;
  return current;
}
