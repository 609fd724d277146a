import { BaseSequencer, type TestSpecification } from "vitest/node";

/** Those that take much longer than their size lets expect. */
const LONGEST = [
  "tests/shop/shop",
  "devices/setup.browser",
  "kitchen-print/jobs/via-kitchen.browser",
  "kitchen-print/jobs/consumer.browser",
  "quick-edit/unsaved.browser",
  "permissions/permissions.browser",
  "edits/edits.browser",
  "menu/edit-menu.browser",
  "printing/branch-settings.browser",
  "card/run.browser",
  "tests/changing-menu",
  "tests/arranging-menu",
  "tests/order-to-cash",
  "tests/receipt-printer",
  "tests/new-dish",
  "tests/kitchen-tickets",
];

/** A machine that has never run them sorts tests by size. Begun late, a long one would keep the end of the run waiting. */
export class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const rank = ({ moduleId }: TestSpecification) =>
      LONGEST.some((name) => moduleId.endsWith(`${name}.test.ts`)) ? 0 : 1;
    return (await super.sort(files)).sort((one, other) => rank(one) - rank(other));
  }
}
