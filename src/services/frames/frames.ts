import { isRecord } from "../../base/text";
import type { FrameMessage, FrameMessages, MessageType } from "./messages";

/** Sends a message to a window of this system; a window that shows anything else never gets it. */
export function sendMessage<Type extends MessageType>(
  target: Window | null | undefined,
  type: Type,
  fields: FrameMessages[Type],
): void {
  target?.postMessage({ ...fields, type }, location.origin);
}

type Handlers = {
  [Type in MessageType]?: (message: FrameMessage<Type>, sender: Window) => void;
};

/**
 * Hears messages of these types, from this system's origin and from the windows that `senders` names at that
 * moment. The function given back ends it.
 */
export function onMessage(
  senders: () => readonly (Window | null | undefined)[],
  handlers: Handlers,
): () => void {
  const hear = ({ data, origin, source }: MessageEvent) => {
    if (origin !== location.origin || !source || !isRecord(data)) return;
    const sender = senders().find((window) => window === source);
    if (!sender || typeof data.type !== "string" || !Object.hasOwn(handlers, data.type)) return;
    const handle = handlers[data.type as MessageType] as (message: object, sender: Window) => void;
    handle(data, sender);
  };
  addEventListener("message", hear);
  return () => removeEventListener("message", hear);
}
