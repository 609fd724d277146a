import { showNotBuilt } from "../../ui/not-built";

showNotBuilt("The orders board");
