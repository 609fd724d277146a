// Runs every test, after installing what is missing. Arguments go to the test runner.
import { checkNode, installPackages, onPath, root, run, stop } from "./install.mjs";

checkNode();
installPackages();
installChromium();
if (!run("npx", ["vite", "build", "--logLevel", "warn"])) stop("The pages could not be built.");
process.exit(run("npx", ["vitest", "run", ...process.argv.slice(2)], { cwd: root }) ? 0 : 1);

function installChromium() {
  if (
    process.env.CHROMIUM_PATH ||
    onPath("chromium", "chromium-browser", "google-chrome", "google-chrome-stable")
  )
    return;
  const canInstall = process.getuid?.() === 0 && onPath("apt-get");
  if (canInstall) {
    console.log("Installing Chromium for the tests …");
    run("apt-get", ["update", "-q"]);
    // the fixed texts of some buttons hold emoji, which a bare machine has no font for
    if (run("apt-get", ["install", "-yq", "--no-install-recommends", "chromium", "fonts-noto-color-emoji"]))
      return;
  }
  stop("The tests need Chromium. Install it, or name the program in CHROMIUM_PATH, and try again.");
}
