import type { Page } from "playwright";
import type { FrameMessages, MessageType } from "../src/services/frames/messages";

/** Tells the shell what the order screen or the payment screen would, from a frame in its place. */
export async function tellShell<Type extends MessageType>(
  shell: Page,
  type: Type,
  fields: FrameMessages[Type],
  name: "m2Frame" | "paymentFrame" = "m2Frame",
): Promise<void> {
  await shell.evaluate(
    ([id, message]) => {
      let frame = document.querySelector<HTMLIFrameElement>(`iframe#${id}`);
      if (!frame) {
        frame = document.createElement("iframe");
        Object.assign(frame, { id, hidden: true });
        document.body.append(frame);
      }
      // from within the frame, as the shell looks at who sends it; and at once, as the shell may load a screen there
      const sender = frame.contentWindow as Window & typeof globalThis;
      sender.eval(`parent.postMessage(${message}, parent.origin)`);
    },
    [name, JSON.stringify({ ...fields, type })] as const,
  );
}
