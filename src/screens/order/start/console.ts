type Upload = typeof import("../admin/uber-upload");
type UberFunctions = Pick<
  Upload,
  "buildM2UberMenuPayload" | "previewM2UberMenuPayload" | "copyM2UberMenuPayload" | "uploadM2UberMenu"
>;

declare global {
  /** For a technician's console: the menu of this screen as Uber gets it. */
  interface Window extends Partial<UberFunctions> {
    /** Why an account may not change the menu of this screen. */
    m2DebugCloud?: (about?: unknown) => Promise<unknown>;
  }
}

const uber = () => import("../admin/uber-upload");

/** They load when one is called. */
export function publishForTechnicians(): void {
  Object.assign(window, {
    buildM2UberMenuPayload: async (source) => (await uber()).buildM2UberMenuPayload(source),
    previewM2UberMenuPayload: async () => (await uber()).previewM2UberMenuPayload(),
    copyM2UberMenuPayload: async () => (await uber()).copyM2UberMenuPayload(),
    uploadM2UberMenu: async (upload) => (await uber()).uploadM2UberMenu(upload),
    m2DebugCloud: async (about = { action: "manual_check" }) =>
      (await import("../admin/forms/diagnosis")).diagnoseCloud(about),
  } satisfies Partial<Window>);
}
