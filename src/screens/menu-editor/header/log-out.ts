import { createHook } from "../../../base/hook";

/** Asks for the PIN of somebody who may. The sign-in brings it when it starts the screen. */
export const logOut = createHook<[]>();
