/** Takes orders and money in a frame of the shell, until the screens for it are there. For tests/two-tills.test.ts. */
export { openRecords } from "../src/base/records";
export { payOrder, takeOrder } from "./shop/screens/counter";
