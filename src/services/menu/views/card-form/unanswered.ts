import { askConfirm } from "../../../../ui/overlays/dialog";

/** Before somebody leaves a form whose save nobody has heard of: that is not taken back by closing it. */
export const askToLeaveUnanswered = (): Promise<boolean> =>
  askConfirm({
    title: "Not known yet",
    message:
      "The cloud has not answered, so this may have been saved all the same. Close the form, and look at the card in a moment?",
    confirmLabel: "Close",
  });
