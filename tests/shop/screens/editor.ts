import { Brain } from "../../../src/services/menu/brain";
import { chooseView } from "../../../src/services/menu/place";

/** A window in which somebody edits a menu of cards, without its look. */

export { editMenu } from "../../../src/services/menu/edit-menu";

export const VIEW = "kiosk";

chooseView(VIEW);
Brain.startAutoSync();

/** As this window shows it. */
export const menuHere = () => Brain.getMenuState()?.raw;
