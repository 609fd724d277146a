import { doc, serverTimestamp, type Transaction } from "firebase/firestore";
import { textOf } from "../../../base/text";
import { getCloud } from "../../cloud/client";
import { menuPathFor, viewPathFor } from "../documents";
import { getCachedViewConfig, type Place } from "../place";

/**
 * The first change of a view makes its documents, be it a dish or an area: without them nobody else finds its menu. Read
 * first, and written by the function given back.
 */
export async function beginMenu(transaction: Transaction, place: Place): Promise<() => void> {
  const known = getCachedViewConfig(place);
  if (known?.exists && known.systemType) return () => {};
  const { database } = getCloud();
  const [view, menu] = await Promise.all(
    [viewPathFor(place), menuPathFor(place)].map((path) => transaction.get(doc(database, path))),
  );
  return () => {
    const made = { systemType: "m2", updatedAt: serverTimestamp() };
    const name = textOf(view!.get("name")) || place.viewId;
    // one that began with its opening hours has neither, and no list shows it
    if (!view!.exists()) transaction.set(view!.ref, { name, createdAt: serverTimestamp(), ...made });
    else if (textOf(view!.get("systemType")) === "") transaction.update(view!.ref, { name, ...made });
    if (!menu!.exists()) transaction.set(menu!.ref, made);
  };
}
