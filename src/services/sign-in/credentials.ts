/*
 * Reads and writes the remembered login through an object that the desktop host puts on the
 * window. Without that object loading gives empty fields and saving does nothing, so callers need
 * no check of their own.
 */
import { textOf } from "../../base/text";

/** The desktop host keeps what the login card is to remember. No screen stores a password itself. */
interface CredentialStore {
  get(): Promise<{ ok?: boolean; remember?: boolean; email?: string; password?: string }>;
  set(credentials: { email: string; password: string; remember: true }): Promise<unknown>;
  clear(): Promise<unknown>;
}

declare global {
  interface Window {
    desktopCredentials?: Partial<CredentialStore>;
  }
}

export interface Credentials {
  email: string;
  password: string;
  remember: boolean;
}

export async function loadStoredDesktopCredentials(): Promise<Credentials> {
  const stored = await findStore()
    ?.get()
    .catch(() => undefined);
  // A missing store, a failed read and an answer without ok end alike: empty fields, with remember
  // switched on.
  if (stored?.ok !== true) return { email: "", password: "", remember: true };
  return {
    email: textOf(stored.email),
    password: stored.password ?? "",
    remember: stored.remember !== false,
  };
}

export async function persistDesktopCredentials({ email, password, remember }: Credentials): Promise<void> {
  const store = findStore();
  // Unticking remember clears what was kept before. A failure is only logged, so it does not stop
  // the caller.
  const kept = remember ? store?.set({ email, password, remember }) : store?.clear();
  await kept?.catch((error) => console.warn("[AUTH] Credentials not kept:", error));
}

function findStore(): CredentialStore | undefined {
  const store = window.desktopCredentials;
  // A store that lacks one of the three methods counts as none.
  return store?.get && store.set && store.clear ? (store as CredentialStore) : undefined;
}
