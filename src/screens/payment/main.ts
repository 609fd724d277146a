import { showNotBuilt } from "../../ui/not-built";

showNotBuilt("The payment screen");
