import { isRecord } from "../../base/text";
import type { FrameMessage, FrameMessages, MessageType } from "./messages";

/**
 * Tells a window of this system something; a window that shows anything else never hears it. It has been heard when this
 * returns: so what a tap changes in several frames is drawn at once, in one frame of the display.
 */
export function sendMessage<Type extends MessageType>(
  target: Window | null | undefined,
  type: Type,
  fields: FrameMessages[Type],
): void {
  const view = target && reach(target);
  if (!view) {
    postMessage(target, type, fields);
    return;
  }
  // a copy that is the other window's own: one of this window would hold all of it in memory
  const data = view.structuredClone({ ...fields, type });
  view.dispatchEvent(new view.MessageEvent("message", { data, origin: location.origin, source: window }));
}

/** The same through the browser, for a program around the page that listens to it. It is heard a moment later. */
export function postMessage<Type extends MessageType>(
  target: Window | null | undefined,
  type: Type,
  fields: FrameMessages[Type],
): void {
  target?.postMessage({ ...fields, type }, location.origin);
}

/** Nothing when the window shows another site's page. */
function reach(target: Window): (Window & typeof globalThis) | undefined {
  try {
    return target.origin === location.origin ? (target as Window & typeof globalThis) : undefined;
  } catch {
    return undefined;
  }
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
