import { doc, getDoc, getDocs, limit, query, where } from "firebase/firestore";
import { firstText } from "../../base/text";
import { branchCollection } from "../cloud/branch";
import { readBranchSettings } from "../cloud/branch-settings";
import { getStoredDeviceId, keepReaderBinding } from "./binding";

/**
 * Learns what has changed since the device was set up. The reader connects only with the place where the card processor has
 * it: one that the device lacks is that of another device of the branch, else the branch's own.
 */
export async function refreshReaderBinding(branch: string): Promise<void> {
  const devices = branchCollection("devices", branch);
  const own = (await getDoc(doc(devices, getStoredDeviceId()))).data() ?? {};
  keepReaderBinding({ ...own, m2ReaderHint: firstText(own.m2ReaderHint, own.stripeReaderId) });
  if (firstText(own.stripeLocationId) !== "") return;
  const { docs } = await getDocs(query(devices, where("stripeLocationId", ">", ""), limit(1)));
  const { stripeLocationId, terminalLocationId, defaultStripeLocationId } = docs[0]
    ? docs[0].data()
    : await readBranchSettings(branch);
  const place = firstText(stripeLocationId, terminalLocationId, defaultStripeLocationId);
  keepReaderBinding({ stripeLocationId: place });
}
