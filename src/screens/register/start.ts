import { startOfflineCloud } from "../../services/cloud/offline";
import { askForFocus } from "../../services/platform/desktop-focus";

/** Imported before all others: nothing may ask for the cloud earlier. */
startOfflineCloud();
askForFocus();
