import { createSignal, type Signal } from "./signal";
import { SECOND } from "./time";
import { withLimit } from "./wait";

/**
 * The large store of the device (IndexedDB): one record an order or an operation. Screens read it once, answer
 * from memory and write behind. Every window of the device sees what the others wrote, by `changes`.
 */
export interface Records {
  /** All records whose keys have this beginning, in the order of their keys. */
  read(prefix: string): Promise<Map<string, unknown>>;
  /**
   * One record read, changed and written in one transaction, which no other window can enter. Answering
   * nothing removes it. Fails when the device could not store it, and then nothing has changed.
   */
  update(key: string, change: (current: unknown) => unknown): Promise<void>;
  /** The same for several records: `change` gets those there are and answers the new ones by their keys. */
  updateAll(
    keys: Iterable<string>,
    change: (current: ReadonlyMap<string, unknown>) => Iterable<[key: string, next: unknown]>,
  ): Promise<void>;
  /**
   * Writes one without a look at what there was, for who alone knows of it. The disk has it sooner, as the page has no
   * part in it any more once this returns.
   */
  put(key: string, value: unknown): Promise<void>;
  /** Removes all these records or none. */
  remove(keys: Iterable<string>): Promise<void>;
  /** The keys that another window has written or removed. */
  changes: Signal<string[]>;
  close(): void;
}

/** Screens can do without until their next start; a storage that hangs would keep people from their orders. */
const OPEN_LIMIT = 10 * SECOND;

/**
 * A write that has ended outlives the browser. With `durability` "strict" it outlives a power cut too, and takes as long
 * as the disk.
 */
export async function openRecords(
  name: string,
  { durability = "default" }: IDBTransactionOptions = {},
): Promise<Records> {
  let opened: Promise<IDBDatabase> | undefined;
  let database: IDBDatabase | undefined;
  const connect = async () => {
    opened ??= open(name, () => {
      opened = undefined;
      database = undefined;
    });
    database = await opened;
    return database;
  };
  await withLimit(connect(), OPEN_LIMIT, "The device's storage does not answer");
  const changes = createSignal<string[]>();
  const channel = new BroadcastChannel(`records:${name}`);
  channel.onmessage = ({ data }: MessageEvent<string[]>) => changes.emit(data);

  const write = async (work: (store: IDBObjectStore) => void): Promise<void> => {
    // with a connection it begins before this returns
    const connection = database ?? (await connect());
    return new Promise((resolve, reject) => {
      const transaction = connection.transaction(STORE, "readwrite", { durability });
      transaction.oncomplete = () => resolve();
      // a full disk aborts without an error event on any request
      transaction.onabort = () =>
        reject(transaction.error ?? new Error("The device could not store the record"));
      work(transaction.objectStore(STORE));
    });
  };

  const updateAll: Records["updateAll"] = async (keys, change) => {
    const wanted = [...new Set(keys)];
    const written: string[] = [];
    let failure: unknown;
    await write((store) => {
      const current = new Map<string, unknown>();
      const put = () => {
        for (const [key, next] of change(current)) {
          if (next === undefined) store.delete(key);
          else store.put(next, key);
          written.push(key);
        }
      };
      wanted.forEach((key, index) => {
        const request = store.get(key);
        request.onsuccess = () => {
          if (request.result !== undefined) current.set(key, request.result);
          if (index < wanted.length - 1) return;
          try {
            put();
          } catch (error) {
            failure = error;
            store.transaction.abort();
          }
        };
      });
    }).catch((error) => {
      throw failure ?? error;
    });
    if (written.length > 0) channel.postMessage(written);
  };

  return {
    changes,
    async read(prefix) {
      const database = await connect();
      return new Promise((resolve, reject) => {
        const found = new Map<string, unknown>();
        const range = IDBKeyRange.bound(prefix, `${prefix}\uffff`);
        const store = database.transaction(STORE).objectStore(STORE);
        const keys = store.getAllKeys(range);
        const values = store.getAll(range);
        values.onsuccess = () => {
          keys.result.forEach((key, index) => {
            found.set(String(key), values.result[index]);
          });
          resolve(found);
        };
        keys.onerror = () => reject(keys.error);
        values.onerror = () => reject(values.error);
      });
    },
    update: (key, change) => updateAll([key], (current) => [[key, change(current.get(key))]]),
    updateAll,
    async put(key, value) {
      await write((store) => {
        store.put(value, key);
        store.transaction.commit();
      });
      channel.postMessage([key]);
    },
    async remove(keys) {
      const gone = [...keys];
      if (gone.length === 0) return;
      await write((store) => {
        for (const key of gone) store.delete(key);
      });
      channel.postMessage(gone);
    },
    close() {
      channel.close();
      opened?.then((database) => database.close());
    },
  };
}

const STORE = "records";

/** `lost` is called when the connection has ended by itself, or could not be made. */
function open(name: string, lost: () => void): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(name, 1);
    request.onupgradeneeded = () => request.result.createObjectStore(STORE);
    request.onsuccess = () => {
      const database = request.result;
      // the browser gives a connection up when its storage has trouble; a screen stays open for days
      database.onclose = lost;
      // another window wants to delete or renew the store: holding on would block it for ever
      database.onversionchange = () => {
        database.close();
        lost();
      };
      resolve(database);
    };
    request.onerror = () => {
      lost();
      reject(request.error);
    };
  });
}
