import { onStoreChange, readJson, writeJson } from "../../../../base/store";

/** What was copied last, for all order screens of the device. On one that can store no more it holds on this screen. */
export function createCopied(key: string): { read(): unknown; write(value: unknown): void } {
  let kept: unknown;
  onStoreChange(key, ({ foreign }) => {
    if (foreign) kept = undefined;
  });
  return {
    read: () => kept ?? readJson(key, (stored) => stored),
    write(value) {
      kept = writeJson(key, value) === "stored" ? undefined : value;
    },
  };
}
