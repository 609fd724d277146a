import { latePart } from "../../../base/late-part";
import { pause } from "../../../base/pause";

/** Forms and tools that are larger than their buttons. */
export const PARTS = {
  forms: latePart(() => import("./forms/panel")),
  submenus: latePart(() => import("./submenus/list")),
  duplicate: latePart(() => import("./submenus/duplicate")),
  paste: latePart(() => import("./copies/paste")),
  delete: latePart(() => import("./delete-card")),
  photo: latePart(() => import("./pictures/card-photo")),
};

/** Once somebody arranges the menu, they load in the pauses. What fails is loaded again when it is needed. */
export async function loadParts(): Promise<void> {
  for (const load of Object.values(PARTS)) {
    await pause();
    await Promise.resolve(load()).catch(console.warn);
  }
}
