import { textOf } from "../../src/base/text";
import { type Guesses, oneLessGuess, oneMoreGuess } from "../../src/services/permissions/rules/guesses";
import type { FunctionContext } from "./types";

/** By sign-in: a guest who plays with the kiosk's PIN must not keep the counter from using its own. */
const guesses = new Map<string, Guesses>();

/** Counts a PIN as a guess. Nothing when none is taken for now; otherwise what to call when the PIN was right. */
export function countGuess(context: FunctionContext): (() => void) | undefined {
  const { uid, claims } = context.caller;
  const device = `${uid} ${textOf(claims.session)}`;
  const counted = oneMoreGuess(guesses.get(device), context.now());
  if (!counted) return undefined;
  guesses.set(device, counted);
  return () => guesses.set(device, oneLessGuess(guesses.get(device) ?? counted));
}
