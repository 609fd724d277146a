/*
 * Checks which of the two dialogs a query string asks for.
 */
import { expect, test } from "vitest";
import { readAskedDialogs } from "./address";

// An empty name stands for a dialog not asked for; `tab=logs` wins over `open=customers`.
test.each([
  ["", "", ""],
  ["?employees=1", "employees", ""],
  ["?employees=0&tab=Employee", "employees", ""],
  ["?tab=&open=customers", "", "customers"],
  ["?tab=logs&open=customers&employees=", "", ""],
  ["?customers=%20yes&tab=employees", "employees", "customers"],
])("%s", (search, employees, customers) => {
  expect(readAskedDialogs(search)).toEqual({ employees: employees !== "", customers: customers !== "" });
});
