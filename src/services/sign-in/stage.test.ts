/*
 * Runs afterStep through a table of rows: a title, the stage before, the step that arrives, for
 * whom the device then works, and the kind that has to be shown afterwards. The stages share one
 * account and one device, so that a row differs only in what it is about.
 */
import { expect, test } from "vitest";
import { afterStep, type Here, type Shown, type Stage } from "./stage";

const here: Here = { uid: "ana", branch: "NORTH", deviceId: "till", isVisitOver: false };
const account = { uid: "ana", branch: "NORTH", branchCodes: ["NORTH"], record: {} };
const work: Shown = { kind: "work", account };
const atWork: Stage = { shown: work, here, isAtWork: true, into: "" };
const choosing: Stage = { ...atWork, shown: { kind: "otherRestaurant", account } };
/**
 * Not at work yet, so another device id goes on to "work" here, where the same change starts a
 * page at work anew.
 */
const settingUp: Stage = { ...atWork, shown: { kind: "setUpDevice", account }, isAtWork: false };

test.each<[string, Stage, Shown, Here | undefined, Shown["kind"]]>([
  ["the cloud confirms the start", atWork, work, here, "work"],
  ["it does so while a manager looks at his other restaurants", choosing, work, here, "otherRestaurant"],
  [
    "another window has moved the device meanwhile",
    choosing,
    work,
    { ...here, branch: "SOUTH" },
    "startsAnew",
  ],
  ["another window has made it another device", atWork, work, { ...here, deviceId: "bar" }, "startsAnew"],
  [
    "the account has lost the branch that the page visits",
    atWork,
    work,
    { ...here, isVisitOver: true },
    "startsAnew",
  ],
  ["a new device is set up", settingUp, work, { ...here, deviceId: "bar" }, "work"],
  ["the device was retired", atWork, { kind: "setUpDevice", account }, here, "setUpDevice"],
  [
    "the other restaurant does not open",
    { ...settingUp, into: "south" },
    { kind: "login" },
    undefined,
    "notOpened",
  ],
])("%s", (_, stage, step, now, shown) => {
  // An undefined `now` takes the default of afterStep, which is the stage's own `here`.
  expect(afterStep(stage, step, now).shown.kind).toBe(shown);
});
