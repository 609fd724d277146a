/** The clipboard of the machine, which other browsers and programs share. Where it cannot be had, it is empty. */

export async function writeClipboard(text: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
  } catch (error) {
    console.warn("[CLIPBOARD] Not written:", error);
  }
}

/** Never makes the browser ask for leave: somebody who only wants to paste would wait behind that question. */
export async function readClipboard(): Promise<string> {
  try {
    const { state } = await navigator.permissions.query({ name: "clipboard-read" as PermissionName });
    return state === "granted" ? await navigator.clipboard.readText() : "";
  } catch {
    return "";
  }
}
