import { createSignal } from "../../../../base/signal";

/** Which card the form is about, for the mark on that card. It is asked before the form has loaded. */
interface Edited {
  viewId: string;
  page: string | undefined;
  id: string;
}

/** Its form closes then. */
export const cardDeleted = createSignal<Edited>();

let edited: Edited | undefined;

export function setEdited(next: Edited | undefined): void {
  edited = next;
}

export const isEdited = ({ viewId, page, id }: Edited) =>
  edited?.id === id && edited.page === page && edited.viewId === viewId;
