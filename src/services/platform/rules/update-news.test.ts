/*
 * Pins down the words people see for an update. The first test sends each status through both
 * `updateTile` and `updateNews`, with a fixed time so that "ago" comes out the same on every run.
 * The second tries the formatting of sizes, times and failures at their limits.
 */
import { expect, test } from "vitest";
import {
  byteText,
  durationText,
  type UpdateStatus,
  updateFailure,
  updateNews,
  updateTile,
} from "./update-news";

const NOW = 1_000_000;

// In each row: the status, the tile's line, the button's label and the hint below it.
test.each<[UpdateStatus, string | undefined, string, string | undefined]>([
  [{}, undefined, "Update Now", undefined],
  [
    { state: "available", version: "3.2", downloadStartedAt: NOW - 125_000 },
    "New v3.2 available · downloading…",
    "Downloading…",
    "Started 2m 5s ago, no progress yet…",
  ],
  [
    {
      state: "downloading",
      progress: { percent: 45.5, transferred: 5_242_880, total: 10_485_760, bytesPerSecond: 1_048_576 },
    },
    "Downloading update · 45.5%",
    "Downloading 45.5%",
    "5.0 MB / 10.0 MB • 1.0 MB/s • ETA 5s",
  ],
  [
    { state: "downloading", stalled: true },
    "Downloading update…",
    "Downloading 0%",
    'Stalled — no data received in 90s. Click "Reset Update" to clear and retry.',
  ],
  [
    { state: "downloaded", version: "3.2", fileName: "new.exe" },
    "v3.2 ready · Tap to Restart & Install",
    "Restart & Install Now",
    "v3.2 ready (new.exe). Click to restart and install now.",
  ],
  [
    { state: "error", error: "404 for latest.yml" },
    undefined,
    "Update Now",
    "Update failed: No desktop update is available right now.",
  ],
])("%j", (status, tile, label, hint) => {
  expect(updateTile(status).hint).toBe(tile);
  // A row without a hint checks the label alone, as spreading `undefined` adds no field.
  expect(updateNews(status, NOW)).toMatchObject({ label, ...(hint && { hint }) });
});

test("sizes, times and failures as people read them", () => {
  expect([0, 512, 1_536, 153_600, 2 ** 42].map(byteText)).toEqual([
    "",
    "512 B",
    "1.5 KB",
    "150 KB",
    "4096 GB",
  ]);
  // 59,600 ms rounds to 60 seconds before it is split, hence "1m" and not "60s".
  expect([-1, 59_400, 59_600, 125_000].map(durationText)).toEqual(["", "59s", "1m", "2m 5s"]);
  expect(updateFailure("x".repeat(300))).toMatch(/^Update check failed/);
  expect(updateFailure("Disk full\nmore")).toBe("Disk full");
});
