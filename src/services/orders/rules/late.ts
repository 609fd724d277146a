import { readTime, SECOND } from "../../../base/time";

/** With a connection the cloud has an order within a second or two. */
const LATE = 20 * SECOND;

/**
 * Whether an order has waited for the cloud for so long that somebody brings its receipt to the kitchen. From then on the
 * cooks have to hear by itself of what becomes of it.
 */
export const isLate = ({ createdAt }: { createdAt: string }, now: number): boolean =>
  now - (readTime(createdAt) ?? now) > LATE;
