/** Saves the order that is changed, by the rules that its payment allows. */
export async function saveOrder(_way: "checkout" | "kitchen"): Promise<void> {
  throw new Error("Changes can not be saved yet.");
}
