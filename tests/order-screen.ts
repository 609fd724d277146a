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
    ([id, data]) => {
      let frame = document.querySelector<HTMLIFrameElement>(`iframe#${id}`);
      if (!frame) {
        frame = document.createElement("iframe");
        Object.assign(frame, { id, hidden: true });
        document.body.append(frame);
      }
      // as the screens do it, heard at once: the shell may just be loading one there
      const source = frame.contentWindow;
      dispatchEvent(new MessageEvent("message", { data, origin: location.origin, source }));
    },
    [name, { ...fields, type }] as const,
  );
}
