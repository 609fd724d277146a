import { doc, serverTimestamp, type Transaction } from "firebase/firestore";
import { getCloud } from "../../cloud/client";
import { menuPathFor, viewPathFor } from "../documents";
import { getCachedViewConfig, type Place } from "../place";

/**
 * The first change of a view makes its documents, be it a dish or an area: without them nobody else finds its menu. Read
 * first, and written by the function given back.
 */
export async function beginMenu(transaction: Transaction, place: Place): Promise<() => void> {
  if (getCachedViewConfig(place)?.exists) return () => {};
  const { database } = getCloud();
  const [view, menu] = await Promise.all(
    [viewPathFor(place), menuPathFor(place)].map((path) => transaction.get(doc(database, path))),
  );
  return () => {
    const made = { systemType: "m2", updatedAt: serverTimestamp() };
    if (!view!.exists())
      transaction.set(view!.ref, { name: place.viewId, createdAt: serverTimestamp(), ...made });
    if (!menu!.exists()) transaction.set(menu!.ref, made);
  };
}
