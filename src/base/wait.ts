/** Something did not answer within its limit. It may still take effect later. */
export class LateError extends Error {
  override name = "LateError";
}

/** The promise's result, or a LateError once the limit has passed. */
export function withLimit<T>(work: Promise<T>, limitMs: number, message = "No answer in time"): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new LateError(message)), limitMs);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/** The promise's result. Whoever still waits for it after that time is told so. */
export function tellIfSlow<T>(work: Promise<T>, afterMs: number, tell: () => void): Promise<T> {
  const timer = setTimeout(tell, afterMs);
  return work.finally(() => clearTimeout(timer));
}

export function delay(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}

/** For a part of the page that it cannot do without: what the network kept away is loaded a moment later. */
export function loadForSure<Part>(load: () => Promise<Part>): Promise<Part> {
  return load().catch(() => delay(2_000).then(() => loadForSure(load)));
}
