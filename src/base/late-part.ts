/**
 * A part of the page that loads when somebody needs it, or before in a pause, and once however many ask meanwhile. Once it
 * is there it is answered at once and stands in the next frame; importing it again would take it into the one after.
 */
export function latePart<Part, Given extends unknown[]>(
  load: (...given: Given) => Promise<Part>,
): (...given: Given) => Part | Promise<Part> {
  let part: Part | Promise<Part> | undefined;
  return (...given) => {
    part ??= load(...given).then(
      (loaded) => {
        part = loaded;
        return loaded;
      },
      (error) => {
        // the next one who needs it tries again
        part = undefined;
        throw error;
      },
    );
    return part;
  };
}
