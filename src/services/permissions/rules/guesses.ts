import { MINUTE } from "../../../base/time";

/** Without a limit, somebody who may try finds any short PIN within two minutes. */
const MOST_GUESSES = 10;

export const TOO_MANY_GUESSES = "Too many PINs were tried. Wait a minute, then try again.";

/** The cloud's answer while somebody tries PINs from many addresses. */
export const ONLY_KNOWN_DEVICES =
  "Many wrong PINs were tried. For an hour PINs count only on devices where one was right before: use one of those.";

/** Whether the cloud refused to look at a PIN, which then may be right. */
export const isUnchecked = (error: unknown) => error === TOO_MANY_GUESSES || error === ONLY_KNOWN_DEVICES;

/** PINs or passwords within a minute that were wrong, or that nobody has looked at yet. */
export interface Guesses {
  count: number;
  /** Milliseconds. */
  since: number;
}

/**
 * The guesses with one more, or nothing when none is taken: after the tenth, for a minute. Count before the PIN is
 * looked at, so that many at once do not count as one, and take it off again when it was right.
 */
export function oneMoreGuess(guesses: Guesses | undefined, now: number): Guesses | undefined {
  // a clock that was set back must not close the gate until it has caught up
  const isRecent = guesses !== undefined && now >= guesses.since && now - guesses.since < MINUTE;
  if (!isRecent) return { count: 1, since: now };
  const count = guesses.count + 1;
  if (count > MOST_GUESSES) return undefined;
  return { count, since: count === MOST_GUESSES ? now : guesses.since };
}

export function oneLessGuess({ count, since }: Guesses): Guesses {
  return { count: Math.max(0, count - 1), since };
}
