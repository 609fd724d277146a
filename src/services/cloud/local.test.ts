/*
 * Checks at which host and port a page finds the local database, and at which host the sign-in, by
 * browser vendor and page address.
 */
import { afterEach, expect, test, vi } from "vitest";
import { databaseAddress, serviceHost } from "./local";

afterEach(() => vi.unstubAllGlobals());

/**
 * 8091 counts only where the page gets no host name of its own; the first case keeps the page's
 * 8080.
 */
const cloud = { address: "", ports: { payment: 8091 } };
test.each([
  ["Google Inc.", "http://localhost:8080", "payment.localhost:8080", "payment-sign-in.localhost"],
  // older Macs know no names below localhost
  ["Apple Computer, Inc.", "http://localhost:8080", "localhost:8091", "localhost"],
  ["Google Inc.", "http://192.168.1.5:8080", "192.168.1.5:8091", "192.168.1.5"],
])("a browser of %s at %s reaches the database at %s", (vendor, page, database, signIn) => {
  vi.stubGlobal("navigator", { vendor });
  const { host, port } = databaseAddress(new URL(page), "payment", cloud);
  expect([`${host}:${port}`, serviceHost(new URL(page), "payment", "sign-in")]).toEqual([database, signIn]);
});
