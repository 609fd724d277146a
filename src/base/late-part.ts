/**
 * A part of the page that loads when somebody needs it, or before in a pause. Once it is there it is answered at once and
 * stands in the next frame; importing it again would take it into the one after.
 */
export function latePart<Part>(load: () => Promise<Part>): () => Part | Promise<Part> {
  let part: Part | undefined;
  const keep = (loaded: Part) => {
    part = loaded;
    return loaded;
  };
  return () => part ?? load().then(keep);
}
