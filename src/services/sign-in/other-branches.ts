import { inOneWindow } from "../../base/store";
import { SECOND } from "../../base/time";
import { findRestaurantContext } from "../identity/context";
import { listEverywhere } from "../outbox/tasks";
import { isOnline } from "../platform/online";

let isStarted = false;

/**
 * A page sends only the work of the branch that it works in. What the account has left for another one, by the payment of
 * an order from there or before the device moved, is sent by a hidden page that works there, for as long as there is some.
 * So nothing that sends has to ask for which branch it does, and a branch in trouble holds up no other.
 */
export function sendForOtherBranches(): void {
  if (isStarted) return;
  isStarted = true;
  inOneWindow("otherBranches", () => {
    const pages = new Map<string, HTMLIFrameElement>();
    const look = () => {
      const waiting = branchesWithWork();
      for (const [branch, page] of pages) {
        if (waiting.has(branch) && page.isConnected) continue;
        page.remove();
        pages.delete(branch);
      }
      for (const branch of waiting) if (!pages.has(branch)) pages.set(branch, openSender(branch));
    };
    const timer = setInterval(look, LOOK_EVERY);
    return () => clearInterval(timer);
  });
}

/** Mostly the window that took the payment has sent it long before. */
const LOOK_EVERY = 10 * SECOND;

function branchesWithWork(): Set<string> {
  const here = findRestaurantContext()?.branch;
  if (!isOnline()) return new Set();
  const tasks = listEverywhere(undefined, ({ isRefused, branch }) => !isRefused && branch !== here);
  return new Set(tasks.map(({ branch }) => branch));
}

function openSender(branch: string): HTMLIFrameElement {
  const page = document.createElement("iframe");
  page.hidden = true;
  page.onload = () => {
    // without the Internet it may not have loaded, and is opened once more
    if (!page.contentDocument?.documentElement.dataset.isSending) page.remove();
  };
  page.src = `branch-sender.html?${new URLSearchParams({ branch })}`;
  return document.body.appendChild(page);
}
