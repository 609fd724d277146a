import { limit, orderBy, query } from "firebase/firestore";
import { html, nothing } from "lit-html";
import { firstText, messageOf, textOf } from "../../base/text";
import { branchCollection } from "../../services/cloud/branch";
import { getRestaurantContext } from "../../services/identity/context";
import { badge } from "../../ui/content/badge";
import type { Rows } from "../../ui/content/rows";
import { table } from "../../ui/content/table";
import { button } from "../../ui/controls/button";
import { showMessage } from "../../ui/overlays/dialog";
import { openModal } from "../../ui/overlays/modal";
import { type Found, readOrdered } from "./cloud";
import { momentText } from "./texts";

/** So many entries come at a time. Where registers ask for a PIN before cash, that is a day's. */
const AT_ONCE = 200;

/** The branch's audit log, its newest entries first. It is read anew each time. */
export async function openLogs(): Promise<void> {
  let logs: Rows<Found> = { state: "loading" };
  let most = AT_ONCE;

  async function load(): Promise<void> {
    logs = { state: "loading" };
    modal.redraw();
    try {
      const entries = branchCollection("securityLogs");
      const newest = query(entries, orderBy("createdAt", "desc"), limit(most));
      logs = { state: "loaded", rows: await readOrdered(newest, query(entries, limit(most))) };
    } catch (error) {
      logs = { state: "failed", message: messageOf(error), retry: load };
    }
    modal.redraw();
  }

  async function refresh(): Promise<void> {
    await load();
    if (logs.state === "failed") await showMessage(logs.message);
  }

  async function showOlder(): Promise<void> {
    most += AT_ONCE;
    await refresh();
    // the first of those that were not there before
    const rows = document.querySelectorAll(".security-rows.logs tbody tr");
    rows[most - AT_ONCE]?.scrollIntoView({ block: "center" });
  }

  const modal = openModal({
    title: "Logs",
    size: "wide",
    onDismiss: () => modal.close(),
    content: () => html`<div class="security-bar">
        <p class="security-status" role="status">${statusText(logs)}</p>
        ${logs.state === "loaded" && logs.rows.length === most ? button({ label: "Show older", onTap: showOlder }) : nothing}
        ${button({ label: "Refresh", sign: "refresh", busy: logs.state === "loading", onTap: refresh })}
      </div>
      <div class="security-rows logs">
        ${table({ label: "Logs", content: logs, emptyText: "No logs yet.", key: ({ id }) => id, columns: COLUMNS })}
      </div>`,
  });
  await load();
}

const COLUMNS = [
  { title: "Type", cell: ({ fields }: Found) => firstText(fields.type, "log") },
  { title: "Time", cell: ({ fields }: Found) => momentText(fields.createdAt) },
  { title: "Approved", cell: ({ fields }: Found) => approvalBadge(fields.approved) },
  { title: "Action", cell: ({ fields }: Found) => textOf(fields.action) },
  { title: "Who and why", cell: ({ fields }: Found) => whoAndWhy(fields) },
];

function approvalBadge(approved: unknown) {
  if (typeof approved !== "boolean") return "";
  return approved ? badge("paid", "YES") : badge("unpaid", "NO");
}

function whoAndWhy(entry: Found["fields"]) {
  const { approverEmployeeName, employeeName, approverEmployeeId, employeeId } = entry;
  const detail = `perm=${textOf(entry.requestedPermissionKey)} • ${textOf(entry.reason)}`;
  return html`<div class="logs-who" title=${detail}>
    <strong>${firstText(approverEmployeeName, employeeName, approverEmployeeId, employeeId)}</strong>
    <small>${detail}</small>
  </div>`;
}

function statusText(logs: Rows<Found>): string {
  if (logs.state === "loading") return "Loading…";
  if (logs.state === "failed") return "Error loading logs";
  if (logs.rows.length === 0) return "No logs yet";
  return `Showing ${logs.rows.length} logs • Branch ${getRestaurantContext().branch}`;
}
