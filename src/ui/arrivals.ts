/**
 * What is too much for one frame comes in several. Each drawing begins anew and asks for every entry whether it is on screen:
 * those of the drawing before stay, and so many others come along. Up to `most`, each frame brings twice as many as the last.
 */
export function createArrivals(first: number, most = first) {
  let standing = new Set<unknown>();
  let next = first;
  return (redraw: () => void) => {
    const before = standing;
    standing = new Set();
    let room = next;
    const after = Math.min(2 * room, most);
    next = first;
    return (entry: unknown): boolean => {
      if (!before.has(entry) && room-- <= 0) {
        next = after;
        redraw();
        return false;
      }
      standing.add(entry);
      return true;
    };
  };
}
