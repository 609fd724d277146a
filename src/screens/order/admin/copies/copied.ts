import { onStoreChange, readJson, writeJson } from "../../../../base/store";
import { recordOf } from "../../../../base/text";
import { findRestaurantContext } from "../../../../services/identity/context";

/**
 * What was copied last, for all order screens of the device. It stays after a logout, as a device moves to another branch that
 * way, but only the same account finds it. On a device that can store no more it holds on this screen.
 */
export function createCopied(key: string): {
  read(): Record<string, unknown>;
  write(record: Record<string, unknown>): void;
} {
  let kept: unknown;
  onStoreChange(key, ({ foreign }) => {
    if (foreign) kept = undefined;
  });
  return {
    read() {
      const record = recordOf(kept ?? readJson(key, (stored) => stored));
      return record.account === findRestaurantContext()?.uid ? record : {};
    },
    write(record) {
      const own = { ...record, account: findRestaurantContext()?.uid };
      kept = writeJson(key, own) === "stored" ? undefined : own;
    },
  };
}
