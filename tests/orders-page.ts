/** The device's side of an order on a page of its own, for tests/orders.test.ts. */
export { signInWithEmailAndPassword } from "firebase/auth";
export { getCloud } from "../src/services/cloud/client";
export { getOrderOutbox } from "../src/services/orders/place-order";
export { enqueue, listTasks, QUEUES } from "../src/services/outbox/tasks";
