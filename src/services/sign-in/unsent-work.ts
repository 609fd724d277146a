import { html } from "lit-html";
import { moneyText } from "../../base/money";
import { SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { badge } from "../../ui/content/badge";
import { list } from "../../ui/content/list";
import { button } from "../../ui/controls/button";
import { openModal } from "../../ui/overlays/modal";
import { getAllowedBranches, getDeviceBranches } from "../identity/context";
import { countUnsentEdits } from "../menu/edits/unsent";
import { unsentSums } from "../orders/rules/today/unsent-sums";
import { getTaxRate } from "../orders/tax-rate";
import type { OutboxTask } from "../outbox/rules/task";
import {
  hurry,
  listEverywhere,
  onUnsentWork,
  QUEUES,
  requeueDeadLetters,
  unsentWorkByOrder,
} from "../outbox/tasks";
import { sendQueuedWork } from "./queues";
import "./views/views.css";

/** Those that a restaurant would miss. */
const COUNTED = Object.values(QUEUES).filter((queue) => queue !== QUEUES.approvals);

const listUnsent = () =>
  COUNTED.flatMap((queue) => listEverywhere(queue, undefined, getDeviceBranches)).filter(
    // it only has the price of a paid order checked
    ({ type }) => type !== "verifyOrderTotals",
  );

/** Changes of menus stand in the large store, which answers in a moment. One that hangs holds nobody here. */
const countMenuChanges = () => Promise.race([countUnsentEdits(), delay(SECOND).then(() => 0)]).catch(() => 0);

/**
 * To be asked before the device stops working for its account or branch, since nobody else can send what waits on it.
 * Answers whether to go on. `leave` is what somebody is about to do: "Log out".
 */
export async function mayLeaveUnsentWork(leave: string): Promise<boolean> {
  const menuChanges = await countMenuChanges();
  return listUnsent().length + menuChanges === 0 || ask(leave, menuChanges);
}

function ask(leave: string, menuChanges: number): Promise<boolean> {
  return new Promise((resolve) => {
    /** What has been sent keeps its row, so that no button moves. */
    const shown = new Set<string>();
    let isWaiting = false;

    const answer = (mayLeave: boolean) => {
      endListening();
      clearInterval(counting);
      modal.close();
      resolve(mayLeave);
    };
    const wait = () => {
      isWaiting = true;
      // perhaps no other window is open that does
      sendQueuedWork();
      for (const queue of COUNTED) {
        // what was refused may find what it lacked by now, and nobody will ask for it later
        requeueDeadLetters(queue);
        hurry(queue);
      }
      if (menuChanges > 0)
        void import("../menu/edits/quick-records").then((edits) => edits.sendQuickChanges());
      modal.redraw();
    };

    const content = () => {
      const tasks = listUnsent();
      const ofMenu = `${menuChanges} unsent ${menuChanges === 1 ? "change" : "changes"} of the menu`;
      const sums = [
        ...unsentSums(tasks, getTaxRate()),
        { kind: "menu", count: menuChanges, label: ofMenu, cents: undefined },
      ];
      for (const { kind, count } of sums) if (count > 0) shown.add(kind);
      const isSent = tasks.length + menuChanges === 0;
      const isSending = isWaiting && (menuChanges > 0 || tasks.some(({ deadAt }) => !deadAt));
      // of another restaurant than this page works for
      const isElsewhere = tasks.some(({ branch }) => !getAllowedBranches().includes(branch));
      const news = isElsewhere
        ? 'To send this first, tap "Stay", then "Back". Otherwise it stays on the device until it works for that restaurant again.'
        : isWaiting || isSent
          ? newsOf(tasks, menuChanges)
          : "This stays on the device until it works for this restaurant again.";
      return html`${list({
        label: "Unsent work",
        content: { state: "loaded", rows: sums.filter(({ kind }) => shown.has(kind)) },
        emptyText: "",
        key: ({ kind }) => kind,
        row: ({ label, count, cents }) => ({
          title: label,
          ...(count === 0 && { end: badge("paid", "Sent") }),
          ...(cents && { amount: moneyText(cents) }),
        }),
      })}
      <p class="unsent-work-news" role="status">${news}</p>
      <div class="ui-modal-actions">
        ${button({
          label: isSent ? leave : `${leave} anyway`,
          look: isSent ? "main" : "dangerous",
          onTap: () => answer(true),
        })}
        ${
          isSent || isElsewhere
            ? button({ label: "Stay", onTap: () => answer(false) })
            : button({
                label: isSending ? "Sending…" : "Wait",
                look: "main",
                busy: isSending,
                autofocus: true,
                onTap: wait,
              })
        }
      </div>`;
    };
    const modal = openModal({
      title: `${leave}?`,
      onDismiss: () => answer(false),
      content,
    });
    const endListening = onUnsentWork(() => modal.redraw());
    const counting = setInterval(async () => {
      menuChanges = await countMenuChanges();
      modal.redraw();
    }, SECOND);
  });
}

function newsOf(tasks: OutboxTask[], menuChanges: number): string {
  const open = tasks.filter(({ deadAt }) => !deadAt);
  if (menuChanges > 0) return "";
  if (tasks.length === 0) return "Everything has been sent.";
  if (open.length === 0) return `The cloud refuses the rest: ${tasks[0]!.deadReason}`;
  return open.some(({ lastError }) => lastError) ? "The cloud has not taken it yet. It is tried again." : "";
}

/** What any account has left on the device, for whoever signs in next. */
export function leftWorkText(): string {
  const tasks = [...new Set([...unsentWorkByOrder().values()].flat())];
  const sums = unsentSums(tasks, getTaxRate()).filter(({ count }) => count > 0);
  if (sums.length === 0) return "";
  const texts = sums.map(({ label, cents }) => (cents ? `${label} (${moneyText(cents)})` : label));
  return `Still on this device: ${texts.join(", ")}. Log in with the account that took them.`;
}
