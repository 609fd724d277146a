import { showNotBuilt } from "../../ui/not-built";

showNotBuilt("The reports screen");
