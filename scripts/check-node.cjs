// Runs before every script, written so that even a very old Node.js can read it and gets a clear sentence.
var parts = process.versions.node.split(".").map(Number);
if (parts[0] < 20 || (parts[0] === 20 && parts[1] < 19)) {
  console.error(
    "\nCorvanta needs Node.js 20.19 or newer; this is " +
      process.versions.node +
      ". Install a newer one and try again.\n",
  );
  process.exit(1);
}
