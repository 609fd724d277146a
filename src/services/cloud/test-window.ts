/** What a second window of a test works with: a script written into a page cannot name packages. */
export * from "firebase/firestore";
export { startOfflineCloud } from "./offline";
