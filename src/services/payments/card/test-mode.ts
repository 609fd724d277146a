import { readJson, readText, remove, writeText } from "../../../base/store";
import { asRecord, firstText, readFlag, textOf, wordOf } from "../../../base/text";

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

const PROVIDER = "ps:paymentProvider";
const TEST_MODE = "ps:paymentTestMode";

let told: boolean | undefined;

export function isPaymentTestModeEnabled(): boolean {
  return told ?? readFlag(readText(TEST_MODE));
}

/** Who takes this device's cards. The second one is there for tests only. */
export type PaymentProvider = "stripe" | "cardpoint";

export function getPaymentProvider(): PaymentProvider {
  const byMode = readFlag(readText(TEST_MODE)) ? "cardpoint" : "stripe";
  return providerOf(readText(PROVIDER)) ?? byMode;
}

function providerOf(value: unknown): PaymentProvider | undefined {
  const name = wordOf(value).replace(/_test$/, "");
  return name === "stripe" || name === "cardpoint" ? name : undefined;
}

/** Says whether the device could store it. */
export function setPaymentProvider(provider: PaymentProvider): boolean {
  const mode = writeText(TEST_MODE, provider === "cardpoint" ? "1" : "0");
  return mode === "stored" && writeText(PROVIDER, provider) === "stored";
}

/** As a device's document has it. */
export const paymentTypeFields = (provider: PaymentProvider) => ({
  psPaymentProvider: provider,
  psPaymentTestMode: provider === "cardpoint",
});

export function takePaymentType({ psPaymentProvider, psPaymentTestMode }: Record<string, unknown>): void {
  const byMode =
    psPaymentTestMode === undefined ? undefined : readFlag(psPaymentTestMode) ? "cardpoint" : "stripe";
  const provider = providerOf(psPaymentProvider) ?? byMode;
  if (provider) setPaymentProvider(provider);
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

/** The device takes cards for real again, and has nobody's credentials. */
export function endPaymentTests(): void {
  writeCardpointTestConfig({ site: "", merchantId: "", apiKey: "", hsn: "" });
  setPaymentProvider("stripe");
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
