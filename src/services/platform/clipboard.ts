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

/**
 * Pages that come over plain http from another machine have no clipboard of their own; there a selected text is copied as by
 * its menu. Fails when nothing was copied.
 */
export async function copyTextToClipboard(text: string): Promise<void> {
  const isCopied = await navigator.clipboard?.writeText(text).then(
    () => true,
    () => false,
  );
  if (isCopied) return;
  const field = document.createElement("textarea");
  field.value = text;
  field.style.cssText = "position: fixed; left: -999px";
  // what lies outside an open dialog cannot be selected
  const host = document.activeElement?.closest("[role=dialog]") ?? document.body;
  host.append(field);
  field.select();
  const done = document.execCommand("copy");
  field.remove();
  if (!done) throw new Error("This browser does not let the page copy. Select the text and copy it.");
}
