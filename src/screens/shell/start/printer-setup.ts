/**
 * Whether another app of the restaurant shows the shell in a frame, for its printer setup alone. The device stays what
 * it is for that app.
 */
export function isPrinterSetupOnly(): boolean {
  return new URLSearchParams(location.search).get("psPrinterSetupEmbed")?.trim() === "1";
}
