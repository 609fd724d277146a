import { visitBranch } from "../../services/identity/context";
import { sendQueuedWork } from "../../services/sign-in/queues";

/** Nobody sees this page. A counter opens it for what the account has left to be sent in another branch than its own. */
const branch = new URLSearchParams(location.search).get("branch") ?? "";
if (visitBranch(branch)) {
  sendQueuedWork();
  document.documentElement.dataset.isSending = "1";
}
