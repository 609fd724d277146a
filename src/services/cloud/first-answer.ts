import { FetchProvider } from "@firebase/auth/internal";
import type { Auth } from "firebase/auth";
import { SECOND } from "../../base/time";

/** A cloud that answers at all has done so by then. */
const PATIENCE = 5 * SECOND;

/**
 * At its start the kit asks about the account that is signed in, and until it has an answer nothing that the device keeps
 * of the database can be read, and no change is kept either. With a cloud that is silent that takes half a minute, after
 * which the kit goes on with the account as it was. So it does not wait longer than a person would.
 */
export function limitFirstAnswer(auth: Auth): void {
  let isStarting = true;
  void auth.authStateReady().then(() => {
    isStarting = false;
  });
  FetchProvider.initialize((address, options) =>
    fetch(address, isStarting ? { ...options, signal: AbortSignal.timeout(PATIENCE) } : options),
  );
}
