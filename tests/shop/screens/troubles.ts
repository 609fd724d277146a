import { ticketTroubles } from "../../../src/services/kitchen-print/jobs/for-counter";

declare const noteRefusedEdit: (key: string) => void;
declare const noteTicketTrouble: (jobId: string, sentence: string) => void;

/** What staff at this counter are told goes into the book. */
export function followTroubles(): void {
  addEventListener("zel:outbox", ({ detail: { event, task } }) => {
    if (event === "task_dead_lettered" && task.type === "m2EditSave") {
      noteRefusedEdit(`${task.payload.idempotencyKey}`);
    }
  });
  ticketTroubles.listen(({ jobId, sentence = "" }) => noteTicketTrouble(jobId, sentence));
}
