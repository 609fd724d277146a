import { wordOf } from "../../../base/text";
import { HOUR, MINUTE, readTime } from "../../../base/time";
import { ageOf, type PrintJob } from "./job";
import { endOfLastNight } from "./to-cook";

/** What can be printed. */
const KINDS = ["kitchen_ticket", "order_receipt"];

const GIVEN_UP_AFTER = 12 * HOUR;

/** A ticket that was asked for so long ago, or last night, would only be cooked by mistake. */
export const isTooOldToCook = (askedAt: number, now: number) =>
  now - askedAt > GIVEN_UP_AFTER || askedAt < endOfLastNight(now);

/** The claims by which a window has a job, whatever the cloud has answered. */
export interface OwnClaims {
  claimId?: string | undefined;
  /** Of a window that has gone, and had not begun to print it. */
  leftClaimId?: string | undefined;
}

interface Stand extends OwnClaims {
  /** The device's. */
  id: string;
  /** Whether it is for this device, which can print it now. */
  isMine: boolean;
  now: number;
  /** Somebody has set the device's clock, or it has slept: for some seconds no job is known to be old. */
  isTimeKnown: boolean;
}

/** What a device does about a job that is open; nothing where it leaves the job alone. */
export function nextStep(
  job: PrintJob,
  { id, isMine, claimId, leftClaimId, now, isTimeKnown }: Stand,
): "print" | "tooOld" | "brokenOff" | "settled" | undefined {
  if (isTooOldToCook(now - ageOf(job, now), now)) return isTimeKnown ? "tooOld" : "settled";
  const isClaimed = job.status === "printing" && job.claimedByDeviceId === id;
  const isOwnClaim = isClaimed && job.claimId !== undefined && [claimId, leftClaimId].includes(job.claimId);
  const isWaiting = job.status === "pending" && !job.claimedByDeviceId;
  if (isOwnClaim || (isMine && isWaiting && KINDS.includes(wordOf(job.kind)))) return "print";
  // another browser may be set up as this device, too, and be printing the job
  const isBrokenOff = isClaimed && isTimeKnown && now - (readTime(job.claimedAt) ?? 0) > MINUTE;
  return isBrokenOff ? "brokenOff" : undefined;
}
