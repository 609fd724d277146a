import { isRecord } from "../../src/base/text";
import type { FunctionName } from "../../src/services/cloud/rules/functions";
import type { Tokens } from "../auth/tokens";
import { DatabaseRefusal } from "../database/refusal";
import { type Fields, Timestamp } from "../database/types";
import { type Call, readJson, type Service, senderOf, TooLong } from "../http";
import { type CallableFunctions, type FunctionContext, Refusal, statusOf } from "./types";

/** A whole day of orders in one request would keep everybody else waiting. */
const LONGEST_REQUEST = 2 * 1024 * 1024;

/** A menu of 2,000 dishes with 32 options each has 27 MB, and comes once in a while. */
const LONGER_REQUESTS: { [Name in FunctionName]?: number } = { uberUploadMenu: 64 * 1024 * 1024 };

/** The kit calls `/{project}/{region}/{name}`. */
const CALL_PATH = /^\/[^/]+\/us-central1\/([\w-]+)$/;

/** The callable functions, by the client kit's protocol. Every refusal has a message that staff can read. */
export function functionsService(
  functions: CallableFunctions,
  context: Omit<FunctionContext, "caller">,
  tokens: Tokens,
): Service {
  async function run(name: string, call: Call): Promise<unknown> {
    // nothing that a stranger sends is read
    const caller = tokens.readToken(call.request.headers.authorization?.replace(/^Bearer /, ""));
    if (!caller) throw new Refusal("unauthenticated", "Please sign in again.");
    const work = Object.hasOwn(functions, name) ? functions[name as FunctionName] : undefined;
    if (!work) throw new Refusal("not-found", `There is no cloud function ${name}.`);
    const longest = LONGER_REQUESTS[name as FunctionName] ?? LONGEST_REQUEST;
    const sent = readJson(await call.text(longest));
    const data = isRecord(sent) && isRecord(sent.data) ? (sent.data as Fields) : {};
    return (await work(data, { ...context, caller, sender: senderOf(call) })) ?? null;
  }

  return {
    name: "functions",
    takes: ({ request, url }) => request.method === "POST" && CALL_PATH.test(url.pathname),
    async answer(call) {
      const { response, url } = call;
      const name = CALL_PATH.exec(url.pathname)?.[1] ?? "";
      let status = 200;
      let answer: object;
      try {
        answer = { result: await run(name, call) };
      } catch (error) {
        if (error instanceof TooLong) throw error;
        const refusal = error instanceof Refusal ? error : failure(name, error);
        status = refusal.code === "internal" ? 500 : 400;
        answer = {
          error: { status: statusOf(refusal.code), message: refusal.message, details: refusal.details },
        };
      }
      response.writeHead(status, { "content-type": "application/json; charset=utf-8" });
      response.end(JSON.stringify(answer, plainTimes));
    },
  };
}

/** The error is logged without the request, which may hold a PIN. */
function failure(name: string, error: unknown): Refusal {
  // a till would try it again for hours
  if (error instanceof DatabaseRefusal && error.status === "INVALID_ARGUMENT")
    return new Refusal(
      "invalid-argument",
      "The cloud cannot store this. It is too large, or has a sign that nobody can read.",
    );
  console.error(`[LOCAL CLOUD] The function ${name} failed:`, error);
  return new Refusal("internal", "Something went wrong in the cloud. Please try again.");
}

function plainTimes(_: string, value: unknown): unknown {
  return value instanceof Timestamp ? { seconds: value.seconds, nanoseconds: value.nanos } : value;
}
