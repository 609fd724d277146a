import { createHook } from "../../../../base/hook";
import type { SectionView, Settings } from "../section";

/** What went wrong at the kiosks, below how they take money. Its module fills it and loads what it shows when asked. */
export const kioskLogs = createHook<[Settings], SectionView>();
