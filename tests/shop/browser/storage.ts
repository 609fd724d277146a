import { Past } from "./past";

/** A device's localStorage: one for all its windows, with an end to its room, and late on the disk. */
export class DeviceStorage {
  /** In characters, as browsers count. */
  private room = FULL_ROOM;
  private used = 0;
  private readonly entries = new Map<string, string>();
  private keys: string[] | undefined;
  private readonly past: Past;

  constructor(now: () => number) {
    this.past = new Past(now);
  }

  /** `tell` is for the device's other windows. */
  for(tell: (change: { key: string; newValue: string | null }) => void) {
    const device = this;
    const methods = {
      get length() {
        return device.entries.size;
      },
      key: (index: number) => device.listKeys()[index] ?? null,
      getItem: (key: string) => device.entries.get(key) ?? null,
      setItem: (key: string, value: string) => device.write(key, value) && tell({ key, newValue: value }),
      removeItem: (key: string) => device.write(key, null) && tell({ key, newValue: null }),
    };
    // its own keys are those of the entries
    return new Proxy(methods, {
      ownKeys: () => device.listKeys(),
      getOwnPropertyDescriptor: () => ({ enumerable: true, configurable: true }),
    });
  }

  /** Something else on the device takes up all the free room, or gives it back. */
  setFull(isFull: boolean): void {
    this.room = isFull ? this.used : FULL_ROOM;
  }

  /** The device goes off: what was written since then had not reached the disk. */
  losePower(since: number): void {
    this.past.undo(since);
  }

  private listKeys(): string[] {
    this.keys ??= [...this.entries.keys()];
    return this.keys;
  }

  private write(key: string, value: string | null): boolean {
    const before = this.entries.get(key) ?? null;
    if (value === before) return false;
    const size = (text: string | null) => (text === null ? 0 : key.length + text.length);
    const more = size(value) - size(before);
    if (more > 0 && this.used + more > this.room) {
      throw new DOMException("The storage is full.", "QuotaExceededError");
    }
    this.used += more;
    this.past.note(() => this.write(key, before));
    if (value === null) this.entries.delete(key);
    else this.entries.set(key, value);
    if (before === null || value === null) this.keys = undefined;
    return true;
  }
}

const FULL_ROOM = 5_200_000;
