/**
 * Stands for the parts of the shell that only talk to people: whoever is asked for a PIN has one, and what a toast
 * says goes into the story of the run.
 */
declare const tellStaff: (message: string) => void;

export const psRequirePin = async () => ({
  employee: { id: "ann", name: "Ann" },
  pin: "1234",
  pinMark: "mark of ann",
});

export const showToast = (message: string) => tellStaff(message);
export const showMessage = async (message: string) => tellStaff(message);

export const initPanelWarningBanner = () => {};

export const endWarnings = () => {};
export const namesInWarnings = () => [];

/** What can be tried again, somebody tries within a minute, unless the ticket may lie there already. */
export const showPanelWarningBanner = (message: string, { action }: { action?: { work(): void } } = {}) => {
  if (message) tellStaff(message);
  const mayBeThere = /in time|came out/.test(message);
  const timer = action && !mayBeThere && setTimeout(action.work, 60_000);
  return () => clearTimeout(timer || undefined);
};
