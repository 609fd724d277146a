import { spawn } from "node:child_process";
import { once } from "node:events";
import { createInterface } from "node:readline";
import { type Browser, type BrowserContext, chromium, type Page } from "playwright";
import { findChromium } from "./chromium";
import { PATIENCE } from "./patience";

export async function openBrowser(): Promise<Browser> {
  const browser = await chromium.launch({ executablePath: findChromium() });
  browser.on("context", (device) => device.setDefaultTimeout(PATIENCE));
  return browser;
}

/** A device of its own: a browser that keeps its data in this folder, and whose plug can be pulled. */
export interface Device {
  context: BrowserContext;
  /** As a person does it: everything is stored. */
  switchOff(): Promise<void>;
  /** All of its processes end at once, without a chance to store anything. */
  pullPlug(): Promise<void>;
}

export async function switchOn(profile: string): Promise<Device> {
  const options = ["--headless", "--no-sandbox", "--remote-debugging-port=0", `--user-data-dir=${profile}`];
  const running = spawn(findChromium(), options, { detached: true, stdio: ["ignore", "ignore", "pipe"] });
  for await (const line of createInterface(running.stderr)) {
    const [address] = /ws:\/\/\S+/.exec(line) ?? [];
    if (!address) continue;
    const browser = await chromium.connectOverCDP(address);
    const context = browser.contexts()[0]!;
    context.setDefaultTimeout(PATIENCE);
    return {
      context,
      async switchOff() {
        const exit = once(running, "exit");
        const session = await browser.newBrowserCDPSession();
        await Promise.all([exit, session.send("Browser.close")]);
      },
      async pullPlug() {
        if (running.exitCode !== null || running.signalCode !== null) return;
        const exit = once(running, "exit");
        process.kill(-running.pid!, "SIGKILL");
        await exit;
      },
    };
  }
  throw new Error("Chromium did not start.");
}

/** Where a computer's own print service answers. */
export const PRINT_SERVICE = "http://127.0.0.1:17810/**";

/** In place of a device's print service: `print` hears each job, and answers what became of it. */
export async function standInForPrinting(
  device: BrowserContext,
  print: (job: { printerName?: string; ipAddress?: string; data?: number[] }) => object,
  printers: string[] = [],
): Promise<void> {
  await device.route(PRINT_SERVICE, async (route) => {
    const request = route.request();
    await route.fulfill({ json: request.method() === "GET" ? { printers } : print(request.postDataJSON()) });
  });
}

/** On the login card, which is the same on every screen. */
export async function logIn(page: Page, account: { email: string; password: string }): Promise<void> {
  await page.getByLabel("Email").fill(account.email);
  await page.getByLabel("Password", { exact: true }).fill(account.password);
  await page.getByRole("button", { name: "Login" }).click();
}

/** On the setup card. It asks once more where the journey before has just left this device, or had it at another address. */
export async function chooseDevice(screen: Pick<Page, "getByRole">, name: string): Promise<void> {
  await screen.getByRole("button", { name }).click();
  const same = screen.getByRole("button", { name: "Use it here" });
  if (await same.isVisible()) await same.click();
}
