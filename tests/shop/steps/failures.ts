import { MINUTE, SECOND } from "../../../src/base/time";
import type { Device } from "../browser/device";
import type { Run } from "../day";
import * as staff from "./staff";

/** What fails, for how long the seed says. All of it ends by itself. */

export function loseNetwork(run: Run, device: Device): void {
  if (device.onlineSince === Number.POSITIVE_INFINITY) return;
  run.shop.tell(device.name, "loses the network");
  device.setOnline(false);
  after(run, 8 * MINUTE, () => {
    run.shop.tell(device.name, "has the network again");
    device.setOnline(true);
  });
}

/** Calls are lost, late, or arrive twice, while the device believes that all is well. */
export function haveTrouble(run: Run, device: Device): void {
  device.line.trouble = run.random.pick([0.3, 0.9]);
  run.shop.tell(device.name, `has trouble with ${device.line.trouble * 100} % of its calls`);
  after(run, 3 * MINUTE, () => {
    device.line.trouble = 0;
  });
}

/** While staff are at work with it. */
export function closeInTheMiddle(run: Run, device: Device): void {
  run.random.pick([staff.takeOrder, staff.editOrder, staff.pay, staff.voidOrder])(run, device);
  const till = run.lastTaps.get(device)?.till;
  after(run, run.random.pick([5, 50, 5 * SECOND]), () => {
    if (!till || !device.tills.includes(till)) return;
    run.shop.tell(device.name, "closes in the middle");
    device.closeTill(till);
    after(run, 20 * SECOND, () => device.tills.length === 0 && openTill(run, device));
  });
}

export function openAnother(run: Run, device: Device): void {
  if (device.tills.length < 2) openTill(run, device);
}

export function openTill({ shop }: Run, device: Device): void {
  shop.tell(device.name, "opens");
  device.openTill();
}

/** Staff work on in another window of the device. */
export function freezeOne(run: Run, device: Device): void {
  openAnother(run, device);
  const [till] = device.tills;
  const ms = run.random.whole(0, 4 * MINUTE);
  if (!till || till.frozenUntil > run.shop.clock.now()) return;
  run.shop.tell(device.name, `has a window that is frozen for ${Math.round(ms / SECOND)} s`);
  device.freezeTill(till, ms);
}

export function fillStorage(run: Run, device: Device): void {
  run.shop.tell(device.name, "has no room left to store anything");
  device.setFull(true);
  after(run, 20 * SECOND, () => {
    run.shop.tell(device.name, "has room again");
    device.setFull(false);
  });
}

function after({ shop, random }: Run, longest: number, work: () => void): void {
  shop.clock.after(random.whole(0, longest), work);
}
