/*
 * Plays one random day in the shop and collects what goes wrong. `playDay` draws its decisions
 * from one seeded generator, opens the shop through `begin`, then alternates a random step on a
 * random device with a stretch of time and a check of the boards. Once the waiting work has had
 * time to finish, it runs the closing checks and returns the shop itself as the story. The steps
 * share the `Run` object and keep their records in it.
 */
import { createRandom, type Random } from "../../local/demo/random";
import { DAY, HOUR, MINUTE, SECOND } from "../../src/base/time";
import { enterBills } from "./bills";
import type { BookedOrder, BookedPayout } from "./book";
import type { Device, Till } from "./browser/device";
import { checkBoards } from "./checks/boards";
import { checkEnd } from "./checks/end";
import { checkKitchen } from "./checks/kitchen";
import { checkMenu } from "./checks/menu";
import { checkReports } from "./checks/reports";
import { boardOf, docInFull, docInShort, ordersInCloud, tillsOf } from "./checks/words";
import { openShop, type Shop } from "./shop";
import * as bills from "./steps/bills";
import * as elsewhere from "./steps/elsewhere";
import * as failures from "./steps/failures";
import * as staff from "./steps/staff";
import * as stock from "./steps/stock";
import type { Story } from "./story";

/** One run of the shop, as its seed decides it. */
export interface Run {
  random: Random;
  shop: Shop;
  book: BookedOrder[];
  payouts: BookedPayout[];
  marks: stock.BookedMark[];
  /** Of orders and payments. */
  lastNumber: number;
  lastTaps: Map<Device, { at: number; till: Till }>;
}

type Step = (run: Run, device: Device) => void | Promise<void>;

/**
 * The weight is how many times a step lies in the list that is drawn from: the weights add up to
 * 44, so `takeOrder` has 6 of 44 entries and each failure has one.
 */
const STEPS: [weight: number, step: Step][] = [
  [6, staff.takeOrder],
  [3, staff.editOrder],
  [2, staff.editTogether],
  [3, staff.cancelUnits],
  [1, staff.clearTime],
  [6, staff.pay],
  [1, staff.voidOrder],
  [1, bills.discountOrder],
  [1, bills.splitOrder],
  [1, bills.mergeOrders],
  [1, bills.payOut],
  [1, stock.markStock],
  [1, elsewhere.changePrice],
  [1, elsewhere.splitOrder],
  [1, elsewhere.mergeOrders],
  [1, failures.loseNetwork],
  [1, failures.haveTrouble],
  [1, failures.closeInTheMiddle],
  [1, failures.pullThePlug],
  [1, failures.refuseAll],
  [1, failures.openAnother],
  [1, failures.freezeOne],
  [1, failures.fillStorage],
  [1, failures.setClock],
  [1, failures.delayJournal],
  [1, failures.troublePrinter],
  [1, failures.troubleKitchen],
  [1, failures.replacePrinter],
  [1, failures.replaceCounter],
];

/** Answers the story of the run, with all that went wrong in it. */
export async function playDay(seed: number): Promise<Story> {
  // A seed replays the same day only while the draws keep their order, so a draw added or moved
  // here changes what every seed plays.
  const random = createRandom(seed);
  // A late run starts up to 20 minutes before midnight, so the day can change between its steps.
  // In other runs each device draws a bound first and then its error: 3 minutes gives anything
  // from 3 minutes slow to 3 minutes fast.
  const isLate = random.chance(0.3);
  // at midnight devices whose clocks differ by seconds are not of one mind about which orders are today's
  const clockErrors = [0, 0]
    .map(() => (isLate ? 0 : random.pick([20 * SECOND, 3 * MINUTE, 9 * DAY])))
    .map((most) => random.whole(-most, most));
  const run = await begin(random, {
    start: isLate ? MIDNIGHT - random.whole(1, 20) * MINUTE : NOON,
    clockErrors,
  });
  run.shop.kitchen.openKitchen();

  const steps = STEPS.flatMap(([weight, step]) => Array<Step>(weight).fill(step));
  for (let count = random.whole(5, 60); count > 0; count--) {
    await random.pick(steps)(run, random.pick(run.shop.devices));
    // The bound is drawn before the time itself. With a bound of 10 milliseconds the next step can
    // begin while the work of the last one is still under way.
    await run.shop.clock.turn(random.whole(0, random.pick([10, SECOND, 20 * SECOND, 2 * MINUTE])));
    enterBills(run);
    checkBoards(run);
  }
  // every failure has ended by then, and what waited has been sent
  await run.shop.clock.turn(18 * MINUTE);
  enterBills(run);
  checkEnd(run);
  checkMenu(run);
  checkKitchen(run);
  await checkReports(run);
  // Noted as a fault instead of thrown, so one wrong order does not hide the others or the closing
  // state told below.
  for (const wrong of await run.shop.cloud.findWrongOrders()) {
    run.shop.fault("the cloud", `has an order that does not add up: ${wrong}`);
  }
  tellWhatIsShown(run.shop);
  return run.shop;
}

function tellWhatIsShown(shop: Shop): void {
  shop.tell("cloud", `has ${ordersInCloud(shop).map(docInFull).join("; ")}`);
  for (const till of tillsOf(shop))
    shop.tell(till.device.name, `shows ${boardOf(till).map(docInShort).join("; ")}`);
}

/**
 * Months count from 0, so this is 18 January 2026, in the local time zone of the process.
 */
export const NOON = new Date(2026, 0, 18, 12).getTime();
const MIDNIGHT = NOON + 12 * HOUR;

/** Opens the shop with a till on each device. */
export async function begin(random: Random, options: { start: number; clockErrors: number[] }): Promise<Run> {
  const shop = await openShop({ seed: random.whole(1, 1e9), ...options });
  // The lists and the map start empty for each run and must exist before the tills open, because
  // `openTill` is handed the whole run.
  const run = { random, shop, book: [], payouts: [], marks: [], lastNumber: 0, lastTaps: new Map() };
  for (const device of shop.devices) failures.openTill(run, device);
  return run;
}
