import type { TemplateResult } from "lit-html";
import type { RequestOf } from "../../../../services/cloud/rules/functions";
import { findOrder, getOrdersStore } from "../../../../services/counter/orders";
import { isReplaced } from "../../../../services/orders/rules/state";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { failureOf } from "../../../../services/outbox/failure";
import { type ModalOptions, openModal } from "../../../../ui/overlays/modal";
import { tellOfBill, whileBillChanges } from "../bill-changes";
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
    const sources = sourcesOf(request);
    await whileBillChanges(sources, toasts.busy, async () => {
      try {
        await changeBills(change, request);
        dropSources(request);
        tellOfBill(sources, toasts.done, "success");
      } catch (failure) {
        const { unanswered: isUnknown, message } = failureOf(failure);
        // the orders tell by themselves what became of them when only the answers were lost
        if (isUnknown && sourcesOf(request).every(isReplaced)) tellOfBill(sources, toasts.done, "success");
        else tellOfBill(sources, `${isUnknown ? looks.title : toasts.failed}: ${message}`, "error");
      }
    });
  };
  const modal = openModal({
    ...looks,
    onDismiss: close,
    content: () => content({ error, isWaiting, onCancel: close, onConfirm: confirm }),
  });
  return () => say("");
}

type BillRequest = RequestOf<"splitOrder"> | RequestOf<"mergeOrders">;

function sourcesOf(request: BillRequest): TodayOrderRow[] {
  const ids = "orderId" in request ? [request.orderId] : request.sourceOrderIds;
  return ids.map((orderId) => findOrder({ orderId })).filter((order) => order !== undefined);
}

/** Other bills stand for them now. The news of it may be late, and nobody is to pay the old ones until then. */
function dropSources(request: BillRequest): void {
  const mark = "orderId" in request ? { isSplitParent: true } : { isMergedSource: true };
  for (const order of sourcesOf(request)) {
    if (isReplaced(order)) continue;
    getOrdersStore()?.applyLocalEdit({ orderId: order.id, patch: { ...mark, hiddenInRegister: true } });
  }
}
