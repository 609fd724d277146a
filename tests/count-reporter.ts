import type { Reporter, TestModule } from "vitest/node";

/**
 * Ends every run with one line that says how many tests passed and failed. Before it stands why a test needed a second try:
 * a fault that shows now and then would else hide behind the try that went well.
 */
export default class CountReporter implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly unknown[]): void {
    let passed = 0;
    let failed = errors.length;
    for (const module of modules) {
      // a file that could not even be loaded has no tests that could fail
      failed += module.errors().length;
      for (const test of module.children.allTests()) {
        const { state } = test.result();
        if (state === "passed") passed++;
        if (test.diagnostic()?.flaky) {
          const [reason] = test.result().errors ?? [];
          const where = (reason?.stack ?? "").split("\n").filter((line) => !line.includes("node_modules"));
          console.log(
            `\nOnly the second try passed: ${module.relativeModuleId} > ${test.fullName}\n${where.join("\n")}`,
          );
        }
        if (state === "failed") failed++;
        for (const shown of test.meta().shown ?? [])
          console.log(`\nWhen it failed there stood: ${test.fullName}\n${shown}`);
      }
    }
    process.on("exit", () => process.stdout.write(`\n${passed} passed, ${failed} failed\n`));
  }
}
