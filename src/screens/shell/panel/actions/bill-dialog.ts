import type { TemplateResult } from "lit-html";
import { messageOf } from "../../../../base/text";
import type { RequestOf } from "../../../../services/cloud/rules/functions";
import { findOrder, getOrdersStore } from "../../../../services/counter/orders";
import { isReplaced } from "../../../../services/orders/rules/state";
import { type ModalOptions, openModal } from "../../../../ui/overlays/modal";
import { showToast } from "../../../../ui/overlays/toast";
import { changeBills } from "./cloud";

/** What the dialog shows around its own content. */
export interface BillDialogState {
  error: string;
  isWaiting: boolean;
  onCancel: () => void;
  onConfirm: () => void;
}

interface BillDialog<Name extends "splitOrder" | "mergeOrders">
  extends Pick<ModalOptions, "name" | "title" | "subtitle" | "size"> {
  change: Name;
  content: (state: BillDialogState) => TemplateResult;
  /** What the cloud is asked for, or the sentence that says why it cannot be asked yet. */
  prepare: () => Promise<RequestOf<Name> | string>;
  /** "Splitting order…", "Split complete.", "Split failed" */
  toasts: { busy: string; done: string; failed: string };
}

/**
 * The dialog in which somebody takes bills apart or puts them together. It asks the cloud once, and nothing after it was
 * closed. Answers what redraws it after a tap.
 */
export function openBillDialog<Name extends "splitOrder" | "mergeOrders">({
  change,
  content,
  prepare,
  toasts,
  ...looks
}: BillDialog<Name>): () => void {
  let error = "";
  let isWaiting = false;
  let isClosed = false;

  const close = () => {
    isClosed = true;
    modal.close();
  };
  const say = (text: string) => {
    error = text;
    modal.redraw();
  };
  const confirm = async () => {
    if (isWaiting) return;
    isWaiting = true;
    say("");
    const request = await prepare();
    isWaiting = false;
    // whoever has left wants nothing sent any more
    if (isClosed) return;
    if (typeof request === "string") return say(request);
    close();
    showToast(toasts.busy, "info", { ttlMs: 2_000 });
    try {
      await changeBills(change, request);
      dropSources(request);
      showToast(toasts.done, "success", { ttlMs: 2_500 });
    } catch (failure) {
      showToast(`${toasts.failed}: ${messageOf(failure)}`, "error", { ttlMs: 8_000 });
    }
  };
  const modal = openModal({
    ...looks,
    onDismiss: close,
    content: () => content({ error, isWaiting, onCancel: close, onConfirm: confirm }),
  });
  return () => say("");
}

/** Other bills stand for them now. The news of it may be late, and nobody is to pay the old ones until then. */
function dropSources(request: RequestOf<"splitOrder"> | RequestOf<"mergeOrders">): void {
  const isSplit = "orderId" in request;
  for (const orderId of isSplit ? [request.orderId] : request.sourceOrderIds) {
    const order = findOrder({ orderId });
    if (!order || isReplaced(order)) continue;
    const mark = isSplit ? { isSplitParent: true } : { isMergedSource: true };
    getOrdersStore()?.applyLocalEdit({ orderId, patch: { ...mark, hiddenInRegister: true } });
  }
}
