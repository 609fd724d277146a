import { HOUR, MINUTE, readTime } from "../../../base/time";
import { ageOf, type PrintJob } from "./job";
import { endOfLastNight } from "./to-cook";

/** A ticket that old, or of last night, would only be cooked by mistake. */
const GIVEN_UP_AFTER = 12 * HOUR;

/** What a device knows of a job beside the job itself. */
interface Stand {
  deviceId: string;
  /** Whether it is for this device, which can print it now. */
  isMine: boolean;
  /** Of the claim that this device has sent for the job: its answer may have got lost. */
  claimId?: string | undefined;
  now: number;
  /** Somebody has set the device's clock, or it has slept: for some seconds no job is known to be old. */
  isTimeKnown: boolean;
}

/** What a device does about a job that is open. */
export function nextStep(
  job: PrintJob,
  { deviceId, isMine, claimId, now, isTimeKnown }: Stand,
): "print" | "end as too old" | "end as broken off" | "nothing" {
  const isClaimed = job.status === "printing" && job.claimedByDeviceId === deviceId;
  const isOwnClaim = isClaimed && job.claimId !== undefined && job.claimId === claimId;
  const age = ageOf(job, now);
  if (age > GIVEN_UP_AFTER || now - age < endOfLastNight(now))
    return isTimeKnown ? "end as too old" : "nothing";
  if (isOwnClaim || (isMine && job.status === "pending" && !job.claimedByDeviceId)) return "print";
  // another browser may be set up as this device, too, and be printing the job
  const isBrokenOff = isClaimed && isTimeKnown && now - (readTime(job.claimedAt) ?? 0) > MINUTE;
  return isBrokenOff ? "end as broken off" : "nothing";
}
