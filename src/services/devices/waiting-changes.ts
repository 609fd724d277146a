import { readJson, remove, writeJson } from "../../base/store";
import { asRecord, recordOf } from "../../base/text";

/** Fields of a cloud document that somebody has changed here, until the cloud has them: also over a new start. */
interface WaitingChanges {
  /** They go to the cloud in a moment, as more of them may follow at once. */
  add(fields: Record<string, unknown>): void;
  /** To be called before the cloud is asked for the document: its answer may be late. */
  ask(): void;
  /** The cloud does not have it yet. Once it has, what it tells of another value is newer. */
  isUnsent(field: string): boolean;
  /** It waits, or did when the cloud was asked: what that says of it is older than the choice made here. */
  isWaiting(field: string): boolean;
  /** Ends when the cloud has what waits now. Fails when it refuses: then the next start sends it again. */
  send(): Promise<void>;
  /** They are given up: something else was set in their place. */
  forget(): void;
}

interface WaitingOptions {
  key: string;
  delayMs: number;
  /** Names the document, as the device may work for another branch by the time that the cloud answers. */
  target: () => string;
  write: (fields: Record<string, unknown>) => Promise<void>;
}

export function createWaitingChanges({ key, delayMs, target, write }: WaitingOptions): WaitingChanges {
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** What has waited at any time since the cloud was asked last. */
  let sinceAsked = new Set<string>();
  const readAll = () => readJson(key, asRecord) ?? {};
  const read = () => recordOf(readAll()[target()]);
  const save = (document: string, fields: Record<string, unknown>) => {
    const { [document]: _, ...others } = readAll();
    const all = Object.keys(fields).length > 0 ? { ...others, [document]: fields } : others;
    if (Object.keys(all).length > 0) writeJson(key, all);
    else remove(key);
  };
  const send = async () => {
    clearTimeout(timer);
    const document = target();
    const sent = read();
    if (Object.keys(sent).length === 0) return;
    await write(sent);
    const isSent = ([field, value]: [string, unknown]) =>
      JSON.stringify(value) === JSON.stringify(sent[field]);
    // whatever was changed again meanwhile still waits
    const left = Object.entries(recordOf(readAll()[document])).filter((entry) => !isSent(entry));
    save(document, Object.fromEntries(left));
  };
  const isUnsent = (field: string) => field in read();
  return {
    add(fields) {
      save(target(), { ...read(), ...fields });
      for (const field of Object.keys(fields)) sinceAsked.add(field);
      clearTimeout(timer);
      timer = setTimeout(
        () => send().catch((error) => console.warn("[SETTINGS] Not in the cloud yet:", error)),
        delayMs,
      );
    },
    ask() {
      sinceAsked = new Set(Object.keys(read()));
    },
    isUnsent,
    isWaiting: (field) => isUnsent(field) || sinceAsked.has(field),
    send,
    forget() {
      save(target(), {});
      sinceAsked.clear();
    },
  };
}
