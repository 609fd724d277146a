import { showNotBuilt } from "../../ui/not-built";

showNotBuilt("The order screen");
