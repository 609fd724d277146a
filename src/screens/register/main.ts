import { showNotBuilt } from "../../ui/not-built";

showNotBuilt("The register screen");
