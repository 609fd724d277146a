import { createSignal } from "../../base/signal";
import { readText, remove, writeText } from "../../base/store";
import { messageOf } from "../../base/text";
import { toMillis } from "./rules/signature";

/** What has changed in this device's copies. Each change is told once on each screen, after its copy is there. */
export type BrainEventDetail = { branch: string } & (
  | {
      event: "menu_updated";
      /** "legacy" for the menu that the branch had before it had views. */
      viewId: string;
      menuPath: string;
      /** Absent after a refresh. */
      via?: "snapshot" | "saveMenuState";
    }
  | {
      event: "layout_updated";
      viewId: string;
      /** When it is the layout of one category and not of the whole view. */
      contextKey?: string;
      exists: boolean;
      via: Via;
    }
  | { event: "view_config_updated"; viewId: string; exists: boolean; systemType?: string; via: Via }
  | { event: "branch_config_updated"; exists: boolean; systemType?: string; via: Via }
  | {
      event: "device_config_updated";
      deviceId: string;
      viewId?: string;
      source: "branch" | "legacy";
      via: Via;
    }
  | {
      event: "m2_quick_updated";
      viewId: string;
      items: number;
      customizations: number;
      via: Via;
    }
);

/** "edit" on the very screen that has made the change. */
export type Via = "refresh" | "poll" | "snapshot" | "edit";

export const brainEvents = createSignal<BrainEventDetail>();

const META_LAST_SYNC_AT = "zel:brain:v1:lastSyncAt";
const META_LAST_ERROR = "zel:brain:v1:lastError";
/** Both tell only how this device fares. */
export const META_KEYS = [META_LAST_SYNC_AT, META_LAST_ERROR];

export function recordSuccess(): void {
  writeText(META_LAST_SYNC_AT, String(Date.now()));
  remove(META_LAST_ERROR);
}

export function recordFailure(error: unknown): void {
  writeText(META_LAST_SYNC_AT, String(Date.now()));
  writeText(META_LAST_ERROR, messageOf(error) || "unknown");
}

/** How the last step went by which any screen of the device followed the cloud. */
interface BrainSyncMeta {
  /** As people read it. It moves with failures too. */
  lastSyncAt?: string;
  lastSyncAtRaw?: string;
  lastSyncAtMs?: number;
  lastError?: string;
}

export function getMeta(): BrainSyncMeta {
  const lastSyncAtRaw = readText(META_LAST_SYNC_AT);
  const lastSyncAtMs = toMillis(lastSyncAtRaw) || undefined;
  const lastSyncAt = lastSyncAtMs ? new Date(lastSyncAtMs).toLocaleString() : lastSyncAtRaw;
  return { lastSyncAt, lastSyncAtRaw, lastSyncAtMs, lastError: readText(META_LAST_ERROR) };
}
