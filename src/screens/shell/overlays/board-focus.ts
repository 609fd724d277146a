/**
 * The board takes no focus while `front` lies over it: its keys would work unseen. To make it inert would cost many frames,
 * as all its cards get their styles anew. The function given back ends it.
 */
export function keepFocusFromBoard(front: HTMLElement): () => void {
  const board = document.getElementById("app-root");
  const sendBack = () => front.focus();
  board?.addEventListener("focusin", sendBack);
  return () => board?.removeEventListener("focusin", sendBack);
}
