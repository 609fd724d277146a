import { type Auth, onIdTokenChanged, type User } from "firebase/auth";
import { clockSlowBy, noteClockSlowBy, wasClockMoved } from "../../base/clock";
import { inOneWindow } from "../../base/store";
import { recordOf } from "../../base/text";
import { MINUTE, SECOND } from "../../base/time";

/**
 * Compares the device's clock with the cloud's. A sign-in's token says until when it is good by the cloud's time, and
 * the kit keeps the same moment by the device's: it reckons from the token's arrival. So nothing has to be asked.
 */
export function followCloudTime(auth: Auth): void {
  onIdTokenChanged(auth, (user) => {
    // without a connection an old token cannot be renewed, and what was known of the clock holds
    if (user) compareClocks(user).catch(() => {});
  });
  onClockSet(() => auth.currentUser?.getIdToken(true));
}

async function compareClocks(user: User): Promise<void> {
  const { issuedAtTime, expirationTime } = await user.getIdTokenResult();
  const [issuedAt, goodUntil] = [issuedAtTime, expirationTime].map((time) => Date.parse(time)) as [
    number,
    number,
  ];
  const keptUntil = Number(recordOf(recordOf(user.toJSON()).stsTokenManager).expirationTime);
  const slowBy = goodUntil - keptUntil;
  const arrivedAt = issuedAt - slowBy;
  // the clock was set back since, and only a new token knows by how much
  if (Date.now() < arrivedAt) await user.getIdToken(true);
  else if (Number.isFinite(slowBy)) noteClockSlowBy(slowBy);
}

/**
 * Calls when somebody has set the device's clock, or it has slept; again and again until the cloud's time is known. One window
 * also calls now and then while the two differ: it may be the cloud's that was wrong, and was put right since. All windows hear
 * the answer, and open their live queries again with each new token.
 */
function onClockSet(work: () => Promise<unknown> | undefined): void {
  let isWorking = false;
  let lastCall = performance.now();
  let isAsking = false;
  inOneWindow("cloud-time", () => {
    isAsking = true;
    return () => {};
  });
  setInterval(async () => {
    const isDoubtful = isAsking && clockSlowBy() !== 0 && performance.now() > lastCall + 5 * MINUTE;
    if (isWorking || !(wasClockMoved() || isDoubtful)) return;
    isWorking = true;
    lastCall = performance.now();
    try {
      await work();
    } catch {
      // no connection
    } finally {
      isWorking = false;
    }
  }, 10 * SECOND);
}
