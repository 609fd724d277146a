/** What the app of an Android terminal gives its top window, with the reader's page in place of the reader. */
export function standInForTerminal(): void {
  // Playwright sends just the source of this function to the page, so its helpers have to live
  // inside it. It runs in frames too: they get the flag, but the bridge goes to the top window
  // alone.
  localStorage.setItem("ps:panelApkMode", "1");
  if (window !== top) return;
  interface Charge {
    id: string;
    status: string;
    isAtReader: boolean;
  }
  const readCharges = async () => (await (await fetch("/reader/charges")).json()) as Charge[];
  const reader = {
    async pay({ paymentIntentId }: { paymentIntentId: string }) {
      for (;;) {
        const charge = (await readCharges()).find(({ id }) => id === paymentIntentId);
        if (charge?.status === "succeeded") return { approved: true, paymentIntentId };
        // A charge that is unknown or has left the reader without success counts as canceled,
        // which also ends the loop.
        if (!charge?.isAtReader) return { canceled: true };
        await new Promise((resolve) => setTimeout(resolve, 200));
      }
    },
    async cancelPayment() {
      const charge = (await readCharges()).find(({ isAtReader }) => isAtReader);
      await fetch("/reader", { method: "POST", body: JSON.stringify({ id: charge?.id, act: "release" }) });
    },
  };
  Object.assign(window, { StripeTerminalM2Bridge: reader });
}
