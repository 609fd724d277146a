import { readJson, readText, remove, writeText } from "../../../base/store";
import { asRecord, firstText, readFlag, textOf } from "../../../base/text";

/**
 * Cards go to the processor's test functions, with test credentials that were typed on this device. Nobody may mistake it
 * for the real thing.
 */
export interface CardpointTestConfig {
  site: string;
  merchantId: string;
  apiKey: string;
  hsn: string;
}

const FIELDS: Record<keyof CardpointTestConfig, [key: string, label: string]> = {
  site: ["ps:cardpointTestSite", "Site"],
  merchantId: ["ps:cardpointTestMerchantId", "Merchant ID"],
  apiKey: ["ps:cardpointTestApiKey", "API Key"],
  hsn: ["ps:cardpointTestHsn", "HSN"],
};

let told: boolean | undefined;

export function isPaymentTestModeEnabled(): boolean {
  return told ?? readFlag(readText("ps:paymentTestMode"));
}

/** As the shell has it, whatever was stored before. */
export function setPaymentTestModeOverride(isOn: boolean | undefined): void {
  told = isOn;
}

/** The key to the processor goes with the tab, which the shell and its frames share, and is kept nowhere else. */
const isOfTab = (key: string) => key === FIELDS.apiKey[0];
const readField = (key: string) => (isOfTab(key) ? sessionStorage.getItem(key) : readText(key));

/** What somebody has typed. An empty field is taken away. */
export function writeCardpointTestConfig(typed: Partial<CardpointTestConfig>): void {
  for (const [field, value] of Object.entries(typed)) {
    const [key] = FIELDS[field as keyof CardpointTestConfig];
    const text = textOf(value);
    // earlier versions kept the processor's key for good
    if (text === "" || isOfTab(key)) remove(key);
    else writeText(key, text);
    if (isOfTab(key)) sessionStorage.setItem(key, text);
  }
}

export function readCardpointTestConfig(): CardpointTestConfig {
  const entries = Object.entries(FIELDS).map(([field, [key]]) => [field, textOf(readField(key))]);
  return Object.fromEntries(entries) as CardpointTestConfig;
}

export function cardpointTestConfigMissingFields(config = readCardpointTestConfig()): string[] {
  return Object.entries(FIELDS)
    .filter(([field]) => config[field as keyof CardpointTestConfig] === "")
    .map(([, [, label]]) => label);
}

/** The test function in place of this one: a name, or a whole address. */
export function resolveTestModeTerminalTarget(name: string): string {
  const named = Object.entries(readJson("ps:paymentTestTerminalMap", asRecord) ?? {}).find(
    ([key]) => key.trim().replace(/^\//, "") === name,
  );
  const prefix = firstText(readText("ps:paymentTestTerminalPrefix"), "cardpoint");
  return firstText(named?.[1], prefix + name.charAt(0).toUpperCase() + name.slice(1));
}
