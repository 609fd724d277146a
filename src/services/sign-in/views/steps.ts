import type { TemplateResult } from "lit-html";
import { pageState } from "../../../ui/content/page-state";
import { getStoredDeviceId, isForGuests } from "../../devices/binding";
import type { Account } from "../../identity/context";
import {
  getManagerRestaurantsList,
  type ManagerRestaurantEntry,
} from "../../identity/rules/restaurant-record";
import type { DeviceNeed } from "../next-step";
import type { Shown, Stage } from "../stage";
import { branchesView } from "./branches";
import { deviceSetupView } from "./device-setup";
import type { Exits } from "./exits";
import type { GateView } from "./gate";
import { restaurantStrip, restaurantsView } from "./restaurants";

/** What people do at the steps between the login and the screen. */
export interface Taps {
  goTo(shown: Shown): void;
  chooseRestaurant(restaurant: ManagerRestaurantEntry): Promise<void>;
  chooseBranch(account: Account): void;
  /** The device was set up. */
  bound(): Promise<void>;
  /** The other restaurant is not taken up after all. */
  goBackToWork(): void;
  /** Asks for the PIN of somebody who may; `leave` asks for none. */
  logOut(): Promise<void>;
  leave(): Promise<void>;
}

export function stepView({ shown, isAtWork, into }: Stage, on: Taps, redraw: () => void): GateView {
  const exitsOf = (account: Account, logOut: () => void): Exits => {
    if (into !== "") return { goBack: on.goBackToWork };
    const { record } = account;
    return {
      logOut,
      goBack: hasOthers(account) ? () => on.goTo({ kind: "chooseRestaurant", record }) : undefined,
    };
  };
  switch (shown.kind) {
    case "chooseRestaurant": {
      // who has no restaurant left has nobody's PIN either
      const hasPin = isAtWork && getManagerRestaurantsList(shown.record).length > 0;
      const exits = { logOut: hasPin ? on.logOut : on.leave };
      return restaurantsView(shown.record, { ...exits, choose: on.chooseRestaurant }, redraw);
    }
    case "otherRestaurant": {
      const exits = { logOut: on.logOut, goBack: () => on.goTo({ ...shown, kind: "work" }) };
      return restaurantsView(shown.account.record, { ...exits, choose: on.chooseRestaurant }, redraw);
    }
    case "chooseBranch": {
      const { account } = shown;
      // before the first one is chosen there is nobody whose PIN could be asked for
      const exits = exitsOf(account, isAtWork ? on.logOut : on.leave);
      const choose = (branch: string) => on.chooseBranch({ ...account, branch });
      return branchesView(account.branchCodes, { ...exits, choose });
    }
    case "setUpDevice":
      return deviceSetupView({ ...exitsOf(shown.account, on.logOut), bound: on.bound }, redraw);
    default:
      return { content: waiting };
  }
}

/** Below the screen of a manager with several restaurants. */
export function stripBelow(
  account: Account,
  need: DeviceNeed,
  goTo: Taps["goTo"],
): TemplateResult | undefined {
  // guests would make the screen a counter of another restaurant
  if (!hasOthers(account) || isForGuests()) return undefined;
  // the screen that the device is for has its orders there
  const isElsewhere = need === "none" && getStoredDeviceId() !== "";
  return restaurantStrip(
    account.record,
    isElsewhere ? undefined : () => goTo({ kind: "otherRestaurant", account }),
  );
}

const hasOthers = ({ record }: Account) => getManagerRestaurantsList(record).length > 1;

const waiting = () =>
  pageState({
    state: "loading",
    title: "Signing in…",
    message: "With a slow connection this takes up to a minute.",
  });
