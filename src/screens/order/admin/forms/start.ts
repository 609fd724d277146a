import { emptyCellTapped } from "../state";

declare global {
  interface Window {
    /** For a technician's console: why an account may not change the menu of this screen. */
    m2DebugCloud?: (about?: unknown) => Promise<unknown>;
  }
}

/** The forms load when one is opened. */
export function startForms(): void {
  emptyCellTapped.fill((cell) => {
    import("./item").then(({ addItemInCell }) => addItemInCell(cell)).catch(console.warn);
  });
  window.m2DebugCloud = async (about = { action: "manual_check" }) =>
    (await import("./diagnosis")).diagnoseCloud(about);
}
