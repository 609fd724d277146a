/** The frames of the order screen and the payment screen. Each is there once its overlay has been. */
export function findFrame(id: "m2Frame" | "paymentFrame"): HTMLIFrameElement | null {
  return document.querySelector<HTMLIFrameElement>(`iframe#${id}`);
}
