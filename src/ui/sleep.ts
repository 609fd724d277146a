let works = 0;

/** What is under way cannot be taken back any more. */
export const isAsleep = (): boolean => works > 0;

/** For work during which nothing may be tapped. */
export async function whileAsleep<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  const screen = document.getElementById("app-root");
  if (screen) screen.inert = true;
  works++;
  try {
    return await work();
  } finally {
    works--;
    if (screen) screen.inert = false;
  }
}
