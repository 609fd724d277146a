import type {} from "vitest";

declare module "vitest" {
  export interface ProvidedContext {
    /** The address of the local cloud that runs beside the tests in the browser. */
    cloud: string;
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
