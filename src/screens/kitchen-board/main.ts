import { showNotBuilt } from "../../ui/not-built";

showNotBuilt("The kitchen board");
