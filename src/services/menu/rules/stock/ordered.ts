import { type OrderLine, withoutCount } from "../../../orders/rules/items/line";
import type { StockedThing } from "./out-of-stock";

/** A dish that was ordered, or something chosen for it. */
interface OrderedPart {
  /** As the line has it. */
  id: string;
  /** As marks name it. */
  thing: StockedThing;
}

/** What can run out of an order's line: the dish, then all that was chosen for it. */
export function orderedPartsOf({ itemId, name, prep, path }: OrderLine): OrderedPart[] {
  const dish = { id: itemId, label: name, count: 1, ...(prep && { prep }) };
  return [dish, ...path].map(({ id, label, count, prep }) => {
    const title = withoutCount(label, count);
    return {
      id,
      thing: { kind: "item", id: id.replace(/^choice:.*?:/, ""), title, ...(prep && { prep }) },
    };
  });
}
