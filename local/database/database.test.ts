import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openDatabase } from "./database";
import { SERVER_TIME, Timestamp } from "./types";

test("first", async () => {
  const db = await openDatabase(mkdtempSync(join(tmpdir(), "data-")));
  const heard: unknown[] = [];
  db.onCommit((c) => heard.push(c.map((x) => x.path)));
  await Promise.all(
    [1, 2, 3].map((n) =>
      db
        .transaction((t) => {
          t.set(`branches/A/orders/o${n}`, {
            branch: "A",
            n,
            createdAt: Timestamp.fromMillis(1e12 + n),
            at: SERVER_TIME,
          });
          if (n === 2) throw new Error("no");
        })
        .catch(() => 0),
    ),
  );
  expect(heard).toEqual([["branches/A/orders/o1"], ["branches/A/orders/o3"]]);
  expect(
    db
      .query({
        collection: "branches/A/orders",
        where: [
          ["branch", "==", "A"],
          ["createdAt", ">=", Timestamp.fromMillis(1e12)],
        ],
        orderBy: [["createdAt", "desc"]],
      })
      .map((d) => d.fields.n),
  ).toEqual([3, 1]);
  await db.close();
});
