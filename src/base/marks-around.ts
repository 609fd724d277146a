/** What a page around this frame says of itself, as a mark on its document: the nearest one that has it. */
export function findMarkAround(name: string): string | undefined {
  try {
    let page: Window = window;
    while (page !== page.parent) {
      page = page.parent;
      const mark = page.document.documentElement.dataset[name];
      if (mark) return mark;
    }
  } catch {
    // another application's page, or none at all
  }
  return undefined;
}
