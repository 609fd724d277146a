import { MINUTE, SECOND } from "../../../src/base/time";
import type { Device } from "../browser/device";
import type { Run } from "../day";
import { payOut } from "./bills";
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

/** What somebody is in the middle of when a device stops. */
const HALF_DONE = [staff.takeOrder, staff.editOrder, staff.pay, staff.voidOrder, payOut];

/** While staff are at work with it. */
export function closeInTheMiddle(run: Run, device: Device): void {
  run.random.pick(HALF_DONE)(run, device);
  const till = run.lastTaps.get(device)?.till;
  after(run, run.random.pick([5, 50, 5 * SECOND]), () => {
    if (!till || !device.tills.includes(till)) return;
    run.shop.tell(device.name, "closes in the middle");
    device.closeTill(till);
    after(run, 20 * SECOND, () => device.tills.length === 0 && openTill(run, device));
  });
}

/** For everybody on the device at once, while staff are at work with it. */
export function pullThePlug(run: Run, device: Device): void {
  run.random.pick(HALF_DONE)(run, device);
  losePower(run, device);
}

export function losePower(run: Run, device: Device): void {
  const { shop, random, lastTaps } = run;
  const late = random.whole(0, 25 * SECOND);
  const pull = () => {
    const now = shop.clock.now();
    // the disk has what was tapped a moment later, if there is room and a window that can see to it
    const isSafe =
      device.tills.some(
        ({ openedAt, frozenUntil }) => Math.max(openedAt + SECOND, frozenUntil + 200) < now,
      ) &&
      now >
        Math.max(
          (lastTaps.get(device)?.at ?? 0) + 200,
          device.roomSince + 10 * SECOND,
          device.databases.journalSince + 10 * SECOND,
        );
    if (!isSafe) return after(run, SECOND, pull);
    shop.tell(device.name, `loses its power, and what it wrote in the last ${late} ms`);
    device.losePower(now - late);
    after(run, 20 * SECOND, () => device.tills.length === 0 && openTill(run, device));
  };
  after(run, random.pick([200, 5 * SECOND, 30 * SECOND]), pull);
}

/** The cloud decides against orders and payments, until somebody mends what is wrong with them. */
export function refuseAll(run: Run, device: Device): void {
  run.shop.tell(device.name, "has its orders and payments refused");
  device.line.isRefused = true;
  after(run, 3 * MINUTE, () => {
    run.shop.tell(device.name, "has nothing refused any more");
    device.line.isRefused = false;
  });
}

export function openAnother(run: Run, device: Device): void {
  if (device.tills.length < 2) openTill(run, device);
}

export function openTill({ random, shop }: Run, device: Device): void {
  const isRegister = random.chance(0.3);
  shop.tell(device.name, isRegister ? "opens a register" : "opens");
  if (isRegister) device.openRegister();
  else device.openTill();
}

/** Staff work on in another window of the device. */
export function freezeOne(run: Run, device: Device): void {
  openAnother(run, device);
  const [till] = device.tills;
  const ms = run.random.whole(0, 4 * MINUTE);
  if (!till || till.frozenUntil > run.shop.clock.now()) return;
  run.shop.tell(device.name, `has a window that is frozen for ${Math.round(ms / SECOND)} s`);
  device.freeze(till, ms);
}

export function fillStorage(run: Run, device: Device): void {
  run.shop.tell(device.name, "has no room left to store anything");
  device.setFull(true);
  after(run, 20 * SECOND, () => {
    run.shop.tell(device.name, "has room again");
    device.setFull(false);
  });
}

/** Somebody sees that the time is wrong. */
export function setClock({ shop }: Run, device: Device): void {
  const isOpening = device.tills.some(({ openedAt }) => shop.clock.now() < openedAt + SECOND);
  if (device.clockError === 0 || isOpening) return;
  shop.tell(device.name, "gets the right time");
  device.clockError = 0;
}

/** The device starts with a disk that is at work with something else. */
export function delayJournal(run: Run, device: Device): void {
  const { random, shop } = run;
  const ms = random.whole(0, 20 * SECOND);
  shop.tell(device.name, `has a journal that opens in ${ms} ms`);
  device.databases.journalSince = shop.clock.now() + ms;
  openAnother(run, device);
}

/** Papers that do not come out, and some of which the counter does not hear that they did. */
export function troublePrinter(run: Run, device: Device): void {
  device.printing.trouble = run.random.pick([0.3, 1]);
  run.shop.tell(device.name, `has trouble with ${device.printing.trouble * 100} % of its prints`);
  after(run, 3 * MINUTE, () => {
    device.printing.trouble = 0;
  });
}

/**
 * The printer of the cold counter has broken. It is deleted in Printer Setup, and another one added for its dishes. Somebody
 * ticks that at once, or when the cooks ask for their tickets.
 */
export async function replacePrinter(run: Run): Promise<void> {
  const tick = await run.shop.cloud.replacePrinter();
  if (!tick) return;
  run.shop.tell("cloud", "has another printer for the cold counter");
  after(run, run.random.pick([10, 8 * MINUTE]), () => {
    run.shop.tell("cloud", "has it ticked");
    void tick();
  });
}

/** Somebody sets its computer up as another counter, whatever still waits there. Nobody ticks what it is to print. */
export async function replaceCounter(run: Run, device: Device): Promise<void> {
  const { shop } = run;
  // without room it stays what it is
  if (device.roomSince === Number.POSITIVE_INFINITY) return;
  const fresh = `${device.name} since ${shop.clock.now()}`;
  for (const till of [...device.tills]) device.closeTill(till);
  await shop.cloud.replaceCounter(device.deviceId, fresh);
  device.bind(fresh);
  shop.tell(device.name, `is now "${fresh}"`);
  openTill(run, device);
}

/** The kitchen's own device. Its pages do the same work twice, half of it, or none for a while. */
export function troubleKitchen(run: Run): void {
  const { random, shop } = run;
  const { kitchen } = shop;
  const open = () => {
    shop.tell("kitchen", "opens");
    kitchen.openKitchen();
  };
  const close = () => {
    shop.tell("kitchen", "closes");
    for (const page of [...kitchen.kitchens]) kitchen.closeKitchen(page);
    after(run, MINUTE, () => kitchen.kitchens.length === 0 && open());
  };
  const freeze = () => {
    const ms = random.whole(0, 4 * MINUTE);
    shop.tell("kitchen", `has a page that is frozen for ${Math.round(ms / SECOND)} s`);
    if (kitchen.kitchens[0]) kitchen.freeze(kitchen.kitchens[0], ms);
  };
  random.pick([open, close, freeze, () => loseNetwork(run, kitchen), () => haveTrouble(run, kitchen)])();
}

function after({ shop, random }: Run, longest: number, work: () => void): void {
  shop.clock.after(random.whole(0, longest), work);
}
