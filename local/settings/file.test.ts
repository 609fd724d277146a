/*
 * Runs the settings reader against real files on disk: broken texts must fail with the line of the
 * mistake, sound ones must come back unchanged.
 */
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { readSettingsFile } from "./file";

const file = join(mkdtempSync(join(tmpdir(), "settings-")), "settings.json");

/**
 * Each call overwrites the same file, which works because write and read are both synchronous.
 */
const read = (text: string) => {
  writeFileSync(file, text);
  return readSettingsFile(file);
};

test.each([
  [
    "a missing comma",
    '{\n  "hostedHosts": []\n  "bootstrapPin": "1"\n}',
    'line 3: , is missing before "bootstrapPin"',
  ],
  ["a comma too many", '{\n  "bootstrapPin": "1",\n}', "line 3: } is not expected"],
  ["no end", '{\n  "hostedHosts": ["a"', "line 2: , is missing before the end"],
  ["an unknown name", '{\n\n  "bootstrapPIN": "1"\n}', 'line 3: There is no setting "bootstrapPIN"'],
  ["a wrong kind", '{\n  "bootstrapPin": 1234\n}', 'line 2: "bootstrapPin" must be: text'],
  ["an address", '{\n  "hostedHosts": ["b", "https://a.b"]\n}', 'line 2: "hostedHosts" takes bare names'],
  ["a short password", '{\n  "password": "1234"\n}', 'line 2: "password" needs at least 8'],
  [
    "an empty key",
    '{\n  "firebase": {\n    "apiKey": ""\n  }\n}',
    'line 3: "firebase" needs the text "apiKey"',
  ],
])("%s is reported with its line", (_, text, message) => {
  // A text given to toThrow need only be contained, so the path in front may vary.
  expect(() => read(text)).toThrow(message);
});

test("a sound file says what it says", () => {
  const settings = { bootstrapPin: 'a "b" \\ é\n', hostedHosts: ["pos.example.com", "b"] };
  expect(read(JSON.stringify(settings, null, 2))).toEqual(settings);
  // Nothing writes this path, so ENOENT yields empty settings.
  expect(readSettingsFile(`${file}.none`)).toEqual({});
});
