import type { Account, RestaurantContext } from "../identity/context";
import type { RestaurantRecord } from "../identity/rules/restaurant-record";
import type { LoginFailure } from "./failures";

/** How far a page has come on its way to work. */
export interface Stage {
  shown: Shown;
  /** For whom the page works, or is being set up. */
  here?: Here;
  /** The screen was started, and goes on behind what is shown. For anybody else the page starts anew. */
  isAtWork: boolean;
  /** The restaurant to which a manager takes the page while the device still works for another one; else empty. */
  into: string;
}

export interface Here extends RestaurantContext {
  deviceId: string;
  /** The account has lost the other branch in which this page works. */
  isVisitOver: boolean;
}

export type Shown =
  /**
   * "waiting" stands in place of the login, while somebody is signed in but the cloud is slow to say so. After "notOpened",
   * the other restaurant's, the page goes back to its own.
   */
  | { kind: "nothing" | "waiting" | "notOpened" | "startsAnew" }
  | { kind: "login"; failure?: LoginFailure }
  | { kind: "chooseRestaurant"; record: RestaurantRecord }
  /** "otherRestaurant" is for a manager whose screen is at work, and leads back to it. */
  | { kind: "otherRestaurant" | "chooseBranch" | "setUpDevice" | "work"; account: Account };

/** `here` comes with a step for whose account the device works from now on. */
export function afterStep(stage: Stage, step: Shown, here = stage.here): Stage {
  const isClosed = step.kind === "chooseRestaurant" || step.kind === "login";
  if (stage.into !== "" && isClosed) return { ...stage, shown: { kind: "notOpened" } };
  if (stage.isAtWork && !isSame(here, stage.here)) return { ...stage, shown: { kind: "startsAnew" } };
  if (step.kind !== "work") return { ...stage, here, shown: step };
  // a manager who is choosing another restaurant goes on with that
  const shown = stage.shown.kind === "otherRestaurant" ? stage.shown : step;
  return { ...stage, here, shown, isAtWork: true };
}

function isSame(here: Here | undefined, before: Here | undefined): boolean {
  const isSamePlace = here?.branch === before?.branch && here?.deviceId === before?.deviceId;
  return here?.uid === before?.uid && isSamePlace && !here?.isVisitOver;
}
