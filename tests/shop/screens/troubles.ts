/*
 * Passes on two kinds of bad news from a counter: edits given up by the outbox, and tickets in
 * trouble. When the paper ran out, it also has the ticket printed again after a while.
 */
import { SECOND } from "../../../src/base/time";
import { ticketTroubles } from "../../../src/services/kitchen-print/jobs/for-counter";

declare const noteRefusedEdit: (key: string) => void;
declare const noteTicketTrouble: (jobId: string, sentence: string) => void;

/** What staff at this counter are told goes into the book. */
export function followTroubles(): void {
  addEventListener("zel:outbox", ({ detail: { event, task } }) => {
    if (event === "task_dead_lettered" && task.type === "m2EditSave") {
      const { idempotencyKey, earlier = [] } = task.payload;
      // One save can carry several edits: key c with earlier a and b notes all three as refused.
      for (const key of [idempotencyKey, ...earlier.map((edit) => edit.key)]) noteRefusedEdit(`${key}`);
    }
  });
  ticketTroubles.listen((trouble) => {
    noteTicketTrouble(trouble.jobId, trouble.sentence ?? "");
    if (trouble.sentence === undefined || !trouble.sentence.includes("out of paper")) return;
    // somebody puts in a new roll first
    setTimeout(() => trouble.printAgain?.().catch(() => {}), 20 * SECOND);
  });
}
