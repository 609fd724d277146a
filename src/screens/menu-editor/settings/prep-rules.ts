import { readNumber } from "../../../base/money";
import { recordOf, textOf } from "../../../base/text";

/** How long an order takes while so many others are being made, both ends included. */
interface PrepRule {
  minInProgress: number;
  /** Nothing above ends it. */
  maxInProgress: number | null;
  prepMinutes: number;
}

export const USUAL_RULES: readonly PrepRule[] = [
  { minInProgress: 0, maxInProgress: 10, prepMinutes: 12 },
  { minInProgress: 11, maxInProgress: 20, prepMinutes: 15 },
];

/** In the order of their ranges, which may overlap. What says no range or no minutes is none. */
export function readPrepRules(stored: unknown): PrepRule[] {
  const rules = (Array.isArray(stored) ? stored : []).flatMap((rule) => readPrepRule(rule) ?? []);
  const end = ({ maxInProgress }: PrepRule) => maxInProgress ?? Number.POSITIVE_INFINITY;
  return rules.sort(
    (one, other) =>
      one.minInProgress - other.minInProgress || (end(one) === end(other) ? 0 : end(one) - end(other)),
  );
}

export function readPrepRule(stored: unknown): PrepRule | undefined {
  const { minInProgress, maxInProgress, prepMinutes } = recordOf(stored);
  const [from, minutes] = [readNumber(minInProgress), readNumber(prepMinutes)];
  const isOpen = maxInProgress === null || maxInProgress === undefined || textOf(maxInProgress) === "";
  const to = isOpen ? null : readNumber(maxInProgress);
  if (from === undefined || minutes === undefined || to === undefined) return undefined;
  const min = Math.max(0, Math.floor(from));
  return {
    minInProgress: min,
    maxInProgress: to === null ? null : Math.max(min, Math.floor(to)),
    prepMinutes: Math.max(1, Math.floor(minutes)),
  };
}

/** The one that follows, until somebody says where it ends. */
export function nextPrepRule(rules: readonly PrepRule[], minutes: unknown): PrepRule {
  const last = rules.at(-1);
  const from = last ? (last.maxInProgress ?? last.minInProgress) + 1 : 0;
  return {
    minInProgress: from,
    maxInProgress: null,
    prepMinutes: Math.max(1, Math.floor(readNumber(minutes) || 10)),
  };
}

export function readUsualPrep(stored: unknown): number {
  const minutes = readNumber(stored) ?? 0;
  return minutes >= 1 ? Math.floor(minutes) : 10;
}
