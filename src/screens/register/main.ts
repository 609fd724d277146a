import { showNotBuilt } from "../../ui/not-built";
import { installRegisterAlertToNotice } from "./notices";

installRegisterAlertToNotice();
showNotBuilt("The register screen");
