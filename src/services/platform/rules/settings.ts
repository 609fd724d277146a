import type { FirebaseOptions } from "firebase/app";

/** What a deployment sets. The page carries it as JSON, so that it is there before anything else, offline too. */
export interface Settings {
  firebase: FirebaseOptions;
  /** Site key of the app attestation; without one no attestation starts. */
  attestationSiteKey?: string;
  /** Host names under which the hosted dashboard serves the screens. */
  hostedHosts: string[];
  /** The address of the card functions, with "{function}" where the name of each belongs. Without it no card is taken. */
  cardFunctions?: string;
  /** Screens that take orders start only after an employee's PIN. */
  employeeLogin?: boolean;
  /** What each copy of a menu carries: a project's rules may take no other. */
  menuBackupCode?: string;
  /** Set when the page is served by the local cloud, which then answers in place of the real one. */
  localCloud?: LocalCloud;
}

export interface LocalCloud {
  /** Where it is, when it does not serve the page itself, as in tests. */
  address?: string;
  /** A port for each page's database, used when the page is opened from another device. */
  ports: Record<string, number>;
  /** Somebody tries out faults here: screens may pay with cards that are none. */
  takesSimulatedCards?: boolean;
}
