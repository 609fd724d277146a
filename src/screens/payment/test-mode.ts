import { readText } from "../../base/store";
import { readFlag } from "../../base/text";

let told: boolean | undefined;

/** Cards go to the processor's test endpoints. Nobody may mistake it for the real thing. */
export function readTestMode(): boolean {
  return told ?? readFlag(readText("ps:paymentTestMode"));
}

export function setTestMode(isOn: boolean | undefined): void {
  told = isOn;
}
