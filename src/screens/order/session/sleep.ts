/** For work during which nothing may be tapped. */
export async function whileAsleep<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  const screen = document.querySelector<HTMLElement>(".order-screen");
  if (screen) screen.inert = true;
  try {
    return await work();
  } finally {
    if (screen) screen.inert = false;
  }
}
