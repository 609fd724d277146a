import type {} from "vitest";

declare module "vitest" {
  export interface ProvidedContext {
    /** A POST to this address starts a local cloud for a test file in the browser. */
    clouds: string;
  }
}

/** An owner with one branch, 8 % tax and a boss. */
export interface TestRestaurant {
  uid: string;
  email: string;
  password: string;
  branch: string;
  /** Of an employee with the role boss. */
  bossPin: string;
}
