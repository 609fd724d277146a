/** For the head of a page: with it, the page believes itself in the Android app. */
export const ANDROID_APP_SCRIPT = `<script>(${standIn})()</script>`;

/**
 * Runs in the page, so it uses nothing from outside itself. The app's plugin reaches printers over the network by itself;
 * here their stand-in, on the same machine, shows what it was sent.
 */
function standIn(): void {
  if (globalThis !== (globalThis as unknown as { top: unknown }).top) return;
  const send = async (request: { timeoutMs: number }) => {
    const sent = await fetch("http://127.0.0.1:17810/from-app", {
      method: "POST",
      body: JSON.stringify(request),
      signal: AbortSignal.timeout(request.timeoutMs),
    });
    return sent.json();
  };
  const Capacitor = { getPlatform: () => "android", Plugins: { CorvantaPrinterTcp: { send } } };
  Object.assign(globalThis, { Capacitor });
}
