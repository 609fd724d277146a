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
  let lastSilence = 0;
  for (;;) {
    await delay(silences > 0 ? SECOND : LOOK_EVERY);
    // a single request may get lost on a good line
    const isCut = silences > 1;
    if (await isAnswered(isCut ? PATIENCE_WHEN_CUT : PATIENCE)) {
      if (isCut) tellOfReturn(lastSilence);
      silences = 0;
    } else {
      silences++;
      lastSilence = performance.now();
    }
  }
}

function isAnswered(patience: number): Promise<boolean> {
  const { firebase, localCloud } = readSettings();
  const { port } = localAddress();
  // what hangs must not keep the next page from loading
  const local = `http://${serviceHost(localAddress(), pageName(), "functions")}:${port || 80}/`;
  const address = `${localCloud ? local : "https://"}identitytoolkit.googleapis.com/v1/projects?key=${firebase.apiKey}`;
  return fetch(address, { mode: "no-cors", cache: "no-store", signal: AbortSignal.timeout(patience) }).then(
    () => true,
    () => false,
  );
}
