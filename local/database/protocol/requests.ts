/*
 * Carries out one plain request on documents: the address gives the root, the path and the action,
 * and the body gives the rest. Reads and queries are checked against the caller's access here,
 * while commits leave that to commitWrites. Refusals are thrown for the service to turn into an
 * HTTP status.
 */
import { isRecord } from "../../../src/base/text";
import { type Call, readJson } from "../../http";
import { readyQuery } from "../queries";
import { DatabaseRefusal, permissionDenied } from "../refusal";
import { noteMissingIndex } from "../store/indexes";
import { listAt, readName, recordAt, timeText, typedDocument } from "./json";
import { readQuery } from "./queries";
import { awaitLate, type CommitContext, commitWrites } from "./writes";

/** A plain request names what it does at the end of its address: "…/documents/branches/A:runQuery". */
export async function answerRequest(context: CommitContext, call: Call): Promise<unknown> {
  const { database, access, caller } = context;
  // For "…/documents/branches/A:runQuery" the path is branches/A and the action runQuery. An
  // address that does not match leaves action undefined and ends in the last refusal.
  const [, root = "", path = "", action] =
    /^\/v1\/(projects\/[^/]+\/databases\/[^/]+\/documents)(?:\/(.*))?:(\w+)$/.exec(
      decodeURIComponent(call.url.pathname),
    ) ?? [];
  const body = readJson(await call.text());
  const readTime = timeText(database.time());

  const read = (name: unknown) => {
    const document = database.get(readName(root, name));
    // Checked even when the document is missing, so a caller without access does not learn that;
    // one denial fails the whole batch.
    if (!access.mayRead(caller, readName(root, name), document?.fields)) throw permissionDenied();
    return document ? { found: typedDocument(root, document), readTime } : { missing: name, readTime };
  };
  const allowed = async (query: Record<string, unknown>) => {
    const wanted = readQuery(root, path === "" ? root : `${root}/${path}`, query);
    // The wait comes before the check and the query, so both see the state after it.
    await awaitLate(access, () => [[wanted.collection, "read"]]);
    if (!access.mayRead(caller, wanted.collection)) throw permissionDenied();
    noteMissingIndex(readyQuery(wanted));
    return wanted;
  };

  switch (action) {
    case "commit":
      return await commitWrites(context, root, listAt(body, "writes"));
    case "batchGet":
      await awaitLate(access, () => listAt(body, "documents").map((name) => [readName(root, name), "read"]));
      return listAt(body, "documents").map(read);
    case "runQuery":
      return database.query(await allowed(recordAt(body, "structuredQuery"))).map((document) => ({
        document: typedDocument(root, document),
        readTime,
      }));
    case "runAggregationQuery": {
      const wanted = recordAt(body, "structuredAggregationQuery");
      // Counted once, so each alias gets the same number, as a string: 12 documents give "12".
      const count = String(database.count(await allowed(recordAt(wanted, "structuredQuery"))));
      const aggregateFields = Object.fromEntries(
        listAt(wanted, "aggregations").map((aggregation) => {
          if (!isRecord(aggregation) || !aggregation.count) {
            throw new DatabaseRefusal("UNIMPLEMENTED", "Only counts are served here.");
          }
          return [aggregation.alias, { integerValue: count }];
        }),
      );
      return [{ result: { aggregateFields }, readTime }];
    }
  }
  throw new DatabaseRefusal("UNIMPLEMENTED", `Requests to "${call.url.pathname}" are not served here.`);
}
