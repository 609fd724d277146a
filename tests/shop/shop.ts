import { createRandom } from "../../local/demo/random";
import { Device, type Programs } from "./browser/device";
import { turnedGlobals } from "./browser/globals";
import { type Clock, createClock } from "./clock";
import type * as Cloud from "./cloud/cloud";
import { buildProgram } from "./program";
import { beginStory, type Story } from "./story";

/** The restaurant of one run: two devices and the cloud, on one clock. */
export interface Shop extends Story {
  clock: Clock;
  cloud: Cloud.ShopCloud;
  devices: Device[];
  /** Its pages have the devices print what is to be cooked. */
  kitchen: Device;
}

/** What can be ordered, with prices whose tax does not come out even. */
export const MENU = new Map([
  ["soup", 6.45],
  ["burger", 9.95],
  ["tea", 2.35],
  ["cake", 4.99],
]);

export interface ShopOptions {
  seed: number;
  start: number;
  /** One for each device, in milliseconds. */
  clockErrors: number[];
}

let programs: ReturnType<typeof build> | undefined;

export async function openShop({ seed, start, clockErrors }: ShopOptions): Promise<Shop> {
  programs ??= build();
  const built = await programs;
  const clock = createClock(start);
  const story = beginStory(clock.now);
  const random = createRandom(seed);
  const another = () => createRandom(random.whole(0, 1e9));
  const cloud = await built.cloud(turnedGlobals(clock.now, another())).openCloud(MENU, clock.now);
  const open = (name: string, clockError = 0) =>
    new Device({ name, clockError, clock, random: another(), cloud, programs: built, story });
  const devices = clockErrors.map((clockError, at) => open(`till ${at + 1}`, clockError));
  return { ...story, clock, cloud, devices, kitchen: open("kitchen") };
}

async function build() {
  const [cloud, shell, counter, register, kitchen] = await Promise.all([
    buildProgram<typeof Cloud>("cloud/cloud.ts"),
    buildProgram<ReturnType<Programs["shell"]>>("screens/shell.ts"),
    buildProgram<ReturnType<Programs["counter"]>>("screens/counter.ts"),
    buildProgram<ReturnType<Programs["register"]>>("screens/register.ts"),
    buildProgram<ReturnType<Programs["kitchen"]>>("screens/kitchen.ts"),
  ]);
  return { cloud, shell, counter, register, kitchen };
}
