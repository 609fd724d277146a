import { isRecord } from "../../../src/base/text";
import type { Channel, Stream } from "./channel";
import { listAt } from "./json";
import type { WriteAnswer } from "./writes";

/**
 * Answers the first message with a greeting and every later one, a batch of writes, with its result. `checkSignIn` fails
 * when it is no good any more: a kit that hears of it before the greeting renews it, and later ones only break its stream.
 */
export function openWriteStream(
  channel: Channel,
  checkSignIn: () => void,
  commit: (root: string, writes: unknown[]) => Promise<WriteAnswer>,
): Stream {
  let root: string | undefined;
  let answered = 0;

  const answer = (content: object) => {
    const streamToken = Buffer.from(String(answered++)).toString("base64");
    channel.send([JSON.stringify({ streamToken, ...content })]);
  };

  return {
    async receive(message) {
      if (root === undefined) {
        checkSignIn();
        root = `${isRecord(message) && message.database}/documents`;
        answer({ streamId: "0" });
      } else answer(await commit(root, listAt(message, "writes")));
    },
    close() {},
  };
}
