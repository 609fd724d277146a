import { showNotBuilt } from "../../ui/not-built";

showNotBuilt("The menu editor");
