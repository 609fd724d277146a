/** The clipboard of the machine, which other browsers and programs share. Where it cannot be had, it is empty. */

export async function writeClipboard(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
  } catch (error) {
    console.warn("[CLIPBOARD] Not written:", error);
  }
}

/**
 * With `mayAsk` the browser can ask for leave, and this waits for the answer. Otherwise somebody who has all that he wants to
 * paste would wait behind that question.
 */
export async function readClipboard({ mayAsk }: { mayAsk: boolean }): Promise<string> {
  try {
    const { state } = await navigator.permissions.query({ name: "clipboard-read" as PermissionName });
    return state === "granted" || mayAsk ? await navigator.clipboard.readText() : "";
  } catch {
    return "";
  }
}
