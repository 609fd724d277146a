import { messageOf, recordOf } from "../../base/text";
import { SECOND } from "../../base/time";
import {
  type BranchSettings,
  changeBranchSettings,
  entries,
  type SettingsPatch,
} from "../cloud/branch-settings";
import { isLikelyTransientNetworkError } from "../cloud/rules/connection";
import { getStoredDeviceId } from "../devices/binding";
import { stableSig } from "../menu/rules/signature";
import { loadOwnPrinter } from "./own-printer";
import { routesTo } from "./rules/counter-printer";
import { loadSetting, storeSetting } from "./settings-store";

/** This counter's printer as the branch has last had it from here. */
const GIVEN = "zel:printer:ownGiven:v1";

const RETRY_AFTER = 10 * SECOND;
let nextTry: ReturnType<typeof setTimeout> | undefined;

/**
 * Brings this counter's own printer into the branch's list, and changes nothing else there: two counters that are set up
 * in the same minute both stand in it. Without a connection it is tried again until the branch has it: a short outage brings
 * no news that would do so.
 */
export async function shareOwnPrinter(branch: string, known?: BranchSettings): Promise<void> {
  clearTimeout(nextTry);
  const own = loadOwnPrinter();
  if (!own) return;
  const isGiven = loadSetting(GIVEN) === stableSig(own);
  // two computers that work as one counter would take turns for ever
  if (known && isGiven && findIn(known, own.id)) return;
  try {
    if (!known || changeFor(known)) await changeBranchSettings(branch, changeFor);
    if (!isGiven) storeSetting(GIVEN, stableSig(own), "that the branch has this counter's printer");
  } catch (error) {
    console.warn("[PRINTER] The branch does not have this counter's printer yet:", messageOf(error));
    if (!isGiven && isLikelyTransientNetworkError(error))
      nextTry = setTimeout(shareOwnPrinter, RETRY_AFTER, branch);
  }
}

function findIn({ psPrinterProfilesV1: profiles }: BranchSettings, id: string): unknown {
  return Array.isArray(profiles) ? profiles.find((profile) => recordOf(profile).id === id) : undefined;
}

/** Nothing where the list has it. One with this printer alone would replace what the other devices have by themselves. */
function changeFor(settings: BranchSettings): SettingsPatch | undefined {
  const { psPrinterProfilesV1: profiles, psPrinterDeviceRouteOverridesV1: devices } = settings;
  const own = loadOwnPrinter();
  if (!own || !Array.isArray(profiles) || profiles.length === 0) return undefined;
  const deviceId = getStoredDeviceId();
  const routes = recordOf(recordOf(devices)[deviceId]);
  // the database refuses fields without a value; their JSON form has none
  const next = [JSON.parse(JSON.stringify(own)), { ...routes, ...routesTo(own.id) }];
  const there = findIn(settings, own.id);
  if (stableSig([there, routes]) === stableSig(next)) return undefined;
  return {
    psPrinterProfilesV1: [...profiles.filter((profile) => profile !== there), next[0]],
    psPrinterDeviceRouteOverridesV1: entries({ [deviceId]: next[1] }),
  };
}
