type Upload = typeof import("./uber-upload");
type Published = Pick<
  Upload,
  "buildM2UberMenuPayload" | "previewM2UberMenuPayload" | "copyM2UberMenuPayload" | "uploadM2UberMenu"
>;

declare global {
  /** For a technician's console: the menu of this screen as Uber gets it. */
  interface Window extends Partial<Published> {}
}

/** They load when one is called. */
export function publishUberFunctions(): void {
  const load = () => import("./uber-upload");
  Object.assign(window, {
    buildM2UberMenuPayload: async (source) => (await load()).buildM2UberMenuPayload(source),
    previewM2UberMenuPayload: async () => (await load()).previewM2UberMenuPayload(),
    copyM2UberMenuPayload: async () => (await load()).copyM2UberMenuPayload(),
    uploadM2UberMenu: async (upload) => (await load()).uploadM2UberMenu(upload),
  } satisfies Published);
}
