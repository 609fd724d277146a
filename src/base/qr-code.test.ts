import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { qrCode } from "./qr-code";

/** Each was read back by a decoder when it was noted: of one block, of several, and with marks for its version. */
test.each([
  ["Café", 21, "2f87124da6bf557b"],
  ["https://order.example.com/?token=0123456789abcdef0123456789abcdef", 37, "106123b4561b7562"],
  [`https://order.example.com/?token=${"0123456789abcdef".repeat(8)}`, 53, "736b93c53c6b4295"],
])("%s as a QR code", (text, size, mark) => {
  const rows = qrCode(text).map((row) => row.map((isDark) => (isDark ? "#" : " ")).join(""));
  const read = createHash("sha256").update(rows.join("\n")).digest("hex").slice(0, 16);
  expect([rows.length, read]).toEqual([size, mark]);
});
