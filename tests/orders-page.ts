/** The device's side of an order on a page of its own, for tests/orders.test.ts. */
export { signInWithEmailAndPassword, signOut } from "firebase/auth";
export { openRecords } from "../src/base/records";
export { getCloud } from "../src/services/cloud/client";
export { getOrderOutbox } from "../src/services/orders/place-order";
export { TodayOrdersStore } from "../src/services/orders/today";
export { TodayOrdersSync } from "../src/services/orders/today-sync";
export { recoverUnsentWork } from "../src/services/outbox/journal";
export { enqueue, listTasks, QUEUES } from "../src/services/outbox/tasks";
