/**
 * Where an element is, in the pixels in which a pointer says where it is. On a screen that is drawn smaller or larger
 * (`fit.ts`), Safari and older browsers measure elements in that screen's own pixels.
 */
export function boxOf(element: Element): DOMRect {
  const { left, top, width, height } = element.getBoundingClientRect();
  const scale = measuresOwnPixels() ? Number(getComputedStyle(element).getPropertyValue("--zoom")) || 1 : 1;
  return new DOMRect(left * scale, top * scale, width * scale, height * scale);
}

let isOwn: boolean | undefined;

function measuresOwnPixels(): boolean {
  if (isOwn !== undefined) return isOwn;
  const probe = document.createElement("i");
  probe.style.cssText = "position: fixed; width: 10px; height: 10px; visibility: hidden; zoom: 2";
  document.documentElement.append(probe);
  isOwn = probe.getBoundingClientRect().width < 15;
  probe.remove();
  return isOwn;
}
