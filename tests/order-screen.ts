import type { Page } from "playwright";
import type { FrameMessages, MessageType } from "../src/services/frames/messages";

/** Tells the shell what the order screen or the payment screen would, from a frame in its place. */
export async function tellShell<Type extends MessageType>(
  shell: Page,
  type: Type,
  fields: FrameMessages[Type],
  name: "m2Frame" | "paymentFrame" = "m2Frame",
): Promise<void> {
  await shell.evaluate((id) => {
    if (document.getElementById(id)) return;
    const frame = document.createElement("iframe");
    Object.assign(frame, { id, name: id, hidden: true });
    document.body.append(frame);
  }, name);
  // from within the frame: the shell looks at who sends it
  await shell
    .frame(name)!
    .evaluate((message) => parent.postMessage(message, parent.origin), { ...fields, type });
}
