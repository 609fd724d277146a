/*
 * Runs the built local program as a child process and checks what a later start keeps from the
 * first. A start reads the program's output up to the mention of Ctrl-C and picks the address and
 * the sign-in data out of the text, which the browser steps then use. Both tests start more than
 * once on one data directory, and end each program before the next one opens it. The build has to
 * come before any start.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { build } from "vite";
import { beforeAll, expect, test } from "vitest";
import { DISHES } from "../local/demo/menu/dishes";
import { pictureAddress } from "../local/demo/pictures/service";
import { logIn, openBrowser } from "./browser";

const root = resolve(import.meta.dirname, "..");

/** The program behind `npm start`, once it has said all that it says. */
async function start(dataDir: string, ...options: string[]) {
  // Port 0 lets the system pick a free port, so the address is known only from what the program
  // prints.
  const program = spawn(process.execPath, ["dist/local/main.js", "--data", dataDir, ...options], {
    cwd: root,
    env: { ...process.env, PORT: "0" },
    stdio: ["ignore", "pipe", "pipe"],
  });
  let said = "";
  for await (const text of program.stdout.setEncoding("utf8")) {
    // The text comes in pieces of any size, so the mark is looked for in all that has come so far,
    // not in the last piece.
    said += text;
    if (said.includes("Ctrl-C")) break;
  }
  // as when somebody closes the terminal
  program.stderr.destroy();
  // What is not printed becomes an empty string, which is why the tickets are checked before they
  // are fetched.
  const find = (pattern: RegExp) => pattern.exec(said)?.[1] ?? "";
  return {
    said,
    address: find(/runs at (\S+)/),
    email: find(/sign in: +([^,]+)/),
    password: find(/password ([^,\s]+)/),
    // none while another Corvanta of this machine holds its ports
    tickets: find(/printed tickets: +(\S+)/),
    async end() {
      program.kill("SIGINT");
      // Code 0 with no signal means that the program has ended by itself after SIGINT; killed by
      // it, the pair would be null and "SIGINT".
      expect(await once(program, "exit")).toEqual([0, null]);
    },
  };
}

beforeAll(async () => {
  await build({ root, configFile: resolve(root, "vite.local.config.ts"), logLevel: "error" });
});

test("the first start makes a restaurant to sign in to, the second one still has it", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "first-start-"));
  const first = await start(dataDir);
  // each is a fault that it notes
  for (let fault = 0; fault < 3; fault++) await fetch(`${first.address}/v0/b/pictures/o/%`);
  expect((await fetch(first.address + pictureAddress(DISHES[0]!))).status).toBe(200);
  await first.end();

  const { said, address, email, password, end } = await start(dataDir);
  expect(said).not.toContain("Making the demo restaurant");
  const browser = await openBrowser();
  const page = await browser.newPage();
  await page.goto(address);
  await logIn(page, { email, password });
  await page.getByRole("button", { name: "Front counter" }).click();
  await page.getByRole("option").first().waitFor();
  await browser.close();
  await end();
  // at another port the browser opens an empty counter, and what this one has not sent stays behind
  const moved = await start(dataDir);
  expect(moved.said).toContain(`unsent orders at ${address}:`);
  await moved.end();
  await rm(dataDir, { recursive: true });
});

test("a restaurant of one's own comes without the demo, and its password is printed once", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "own-start-"));
  const own = ["--restaurant", "Blue Door Cafe", "ana@bluedoor.example"];
  const first = await start(dataDir, ...own);
  expect(first.said).not.toContain("@corvanta.test");
  // they would take its tickets, and nothing would come out
  if (first.tickets) expect(await (await fetch(first.tickets)).text()).not.toContain("Counter Receipt");
  await first.end();

  const { said, address, email, end } = await start(dataDir, ...own);
  expect(said).toContain("ana@bluedoor.example has an account already");
  // An empty first password would fail here as well, since every string contains the empty one.
  expect(said).not.toContain(first.password);
  const browser = await openBrowser();
  const page = await browser.newPage();
  await page.goto(address);
  await logIn(page, { email, password: first.password });
  await page.getByRole("button", { name: "Create Device" }).waitFor();
  expect(await page.getByLabel("Branch").inputValue()).toBe("BLUE_DOOR_CAFE");
  await browser.close();
  await end();
  await rm(dataDir, { recursive: true });
});
