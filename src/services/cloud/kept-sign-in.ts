import { indexedDBLocalPersistence, type Persistence } from "firebase/auth";
import { recordOf } from "../../base/text";
import { HOUR } from "../../base/time";

/** The kit's own store on the device, as far as it is used here. */
type KitStore = new () => { _get(key: string): Promise<unknown> };

/**
 * Keeps a till signed in whose clock was set back, as an empty battery does to it overnight. The kit would take its old
 * token for a good one, and the cloud's refusal for the end of the sign-in. A token that seems to be good for longer
 * than any is counts as used up instead, and the kit gets a new one.
 */
class KeptSignIn extends (indexedDBLocalPersistence as unknown as KitStore) {
  override async _get(key: string): Promise<unknown> {
    const stored = await super._get(key);
    const token = recordOf(recordOf(stored).stsTokenManager);
    if (Number(token.expirationTime) > Date.now() + HOUR) token.expirationTime = 0;
    return stored;
  }
}

export const keptSignIn = KeptSignIn as unknown as Persistence;
