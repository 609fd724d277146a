import { showNotBuilt } from "../../ui/not-built";

showNotBuilt("The security screen");
