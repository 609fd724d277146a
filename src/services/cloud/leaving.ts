import { isPageServed } from "../platform/served";

/**
 * Safari keeps a page that was left as it was, for "Back". A transaction that is open then never ends and locks every later
 * page of the device out of the database's copy: none hears of other tills any more. The kit begins one whenever a page is
 * left. So such a page ends its transactions and begins none, and starts anew when somebody comes back to it.
 */
export function endTransactionsOnLeaving(): void {
  if (!isSafari()) return;
  const open = new Set<IDBTransaction>();
  let isLeft = false;
  const { transaction: begin } = IDBDatabase.prototype;
  IDBDatabase.prototype.transaction = function (...request) {
    if (isLeft) throw new DOMException("The page was left.", "InvalidStateError");
    const transaction = begin.apply(this, request);
    open.add(transaction);
    for (const end of ["complete", "abort"])
      transaction.addEventListener(end, () => open.delete(transaction));
    return transaction;
  };
  addEventListener("pagehide", () => {
    isLeft = true;
    for (const transaction of open) {
      try {
        transaction.abort();
      } catch {
        // it is ending
      }
    }
  });
  addEventListener("pageshow", async ({ persisted }) => {
    isLeft = false;
    if (persisted && (await isPageServed())) location.reload();
  });
}

/** Or any other browser of its engine, as all on an iPad are. */
export const isSafari = () => /^Apple/.test(navigator.vendor);
