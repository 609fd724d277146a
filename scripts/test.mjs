// Runs every test, after installing what is missing. Arguments go to the test runner.
import { existsSync } from "node:fs";
import { installPackages, onPath, root, run, stop } from "./install.mjs";

installPackages();
installChromium();
if (!run("npx", ["vite", "build", "--logLevel", "warn"])) stop("The pages could not be built.");
process.exit(run("npx", ["vitest", "run", ...process.argv.slice(2)], { cwd: root }) ? 0 : 1);

/** Needs root and Debian's packages; elsewhere the person does it. */
function installChromium() {
  const named = process.env.CHROMIUM_PATH;
  if (named && !existsSync(named)) stop(`CHROMIUM_PATH names ${named}, which is not there.`);
  const hasChromium = () =>
    Boolean(named) || onPath("chromium", "chromium-browser", "google-chrome", "google-chrome-stable");
  const missing = [
    // the one without a window starts with a quarter of the work
    ...(named || onPath("chromium-headless-shell") ? [] : ["chromium-headless-shell"]),
    // screenshots show the emoji of some buttons, which a bare machine has no font for
    ...(existsSync("/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf") ? [] : ["fonts-noto-color-emoji"]),
  ];
  const install = (name) => run("apt-get", ["install", "-yq", "--no-install-recommends", name]);
  if (missing.length > 0 && process.getuid?.() === 0 && onPath("apt-get")) {
    console.log(`Installing for the tests: ${missing.join(", ")} …`);
    run("apt-get", ["update", "-q"]);
    // one by one: older systems have no package of the first, and apt-get would install neither
    const failed = missing.filter((name) => !install(name));
    if (failed.includes("chromium-headless-shell") && !hasChromium()) install("chromium");
  }
  if (!hasChromium() && !onPath("chromium-headless-shell")) {
    stop("The tests need Chromium. Install it, or name the program in CHROMIUM_PATH, and try again.");
  }
}
