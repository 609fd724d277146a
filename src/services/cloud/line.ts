import { SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { tellOfReturn } from "../platform/online";
import { readSettings } from "../platform/settings";
import { localAddress, pageName, serviceHost } from "./local";

const LOOK_EVERY = 10 * SECOND;
/** A busy page hears an answer late, and would open its live queries again for nothing. */
const PATIENCE = 8 * SECOND;
/** Once the line is known to be cut: what was asked before its return gets no answer any more. */
const PATIENCE_WHEN_CUT = 4 * SECOND;

/**
 * After an outage the kit leaves its live queries closed for up to a minute, or waits as long for an answer on a line that
 * has died meanwhile. So the page asks the cloud for next to nothing now and then, and tells everybody when it answers again.
 */
export async function watchLine(): Promise<void> {
  // the page around a frame tells it, too
  if (frameElement) return;
  let silences = 0;
  for (;;) {
    await delay(silences > 0 ? SECOND : LOOK_EVERY);
    silences = (await isAnswered(PATIENCE)) ? 0 : silences + 1;
    // a single request may get lost on a good line
    if (silences < 2) continue;
    tellOfReturn(await returnOfLine());
    silences = 0;
  }
}

/** Asks each second, also while earlier questions hang. Answers when there was no answer yet, by `performance.now()`. */
function returnOfLine(): Promise<number> {
  return new Promise((resolve) => {
    let lastSilence = performance.now();
    const ask = async () => {
      if (await isAnswered(PATIENCE_WHEN_CUT)) {
        clearInterval(timer);
        resolve(lastSilence);
      } else lastSilence = performance.now();
    };
    const timer = setInterval(ask, SECOND);
  });
}

function isAnswered(patience: number): Promise<boolean> {
  const { firebase, localCloud } = readSettings();
  const { port } = localAddress();
  // what hangs must not keep the next page from loading
  const local = `http://${serviceHost(localAddress(), pageName(), "functions")}:${port || 80}/`;
  const address = `${localCloud ? local : "https://"}identitytoolkit.googleapis.com/v1/projects?key=${firebase.apiKey}`;
  const signal = AbortSignal.timeout(patience);
  return fetchFromCloud(address, { mode: "no-cors", cache: "no-store", signal }).then(
    () => true,
    () => false,
  );
}

/**
 * While the cloud is off, a web server in front of it answers with a page of its own. The kit takes that for the cloud's
 * word, and staff would read "unknown": it counts as no answer.
 */
export const fetchFromCloud: typeof fetch = async (address, options) => {
  const response = await fetch(address, options);
  const isOfCloud = response.status < 502 || /json/.test(response.headers.get("content-type") ?? "");
  if (!isOfCloud) throw new TypeError(`The cloud is off: ${response.status}`);
  return response;
};
