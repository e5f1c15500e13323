import { fileURLToPath } from "node:url"
import { defineConfig } from "vitest/config"

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url))

const commonOptions = {
  // These are long, since the duration of a test on a busy machine says nothing about the code.
  testTimeout: 120_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: 30_000 } },
  setupFiles: ["tests/own-folder.ts"],
}

/** Tests that start the application or a gateway. */
const applicationTests = ["tests/*.test.ts", "**/*faults.test.ts"]
/** Tests of whole pages, without the application behind them. */
const pageTests = ["tests/page/*.test.ts"]
const ignoredFiles = ["**/node_modules/**", "build/**"]

/** Inherited by all processes that the tests start: with uv installed, each new home would download its own Python. */
process.env.UV_OFFLINE = "1"

// Several windows are open at once. On a display, moving the mouse, or closing one of them, moves the pointer in the
// others, too: a list that a test has just opened would close again.
delete process.env.DISPLAY
delete process.env.WAYLAND_DISPLAY

export default defineConfig({
  test: {
    // Logs are worth reading only where a test has failed.
    silent: "passed-only",
    projects: [
      {
        resolve: { alias: { "#shell": here("./shell/fake-shell.ts") } },
        test: {
          name: "unit",
          include: ["**/*.test.{ts,tsx}"],
          exclude: [...ignoredFiles, ...applicationTests, ...pageTests],
          ...commonOptions,
        },
      },
      {
        test: {
          name: "page",
          include: pageTests,
          globalSetup: "tests/page/serve-pages.ts",
          // Each of these tests has a browser, which keeps a second core busy.
          maxWorkers: "50%",
          // Without an order, Vitest refuses to run the groups together, as `npx vitest` and editors do.
          sequence: { groupOrder: 1 },
          ...commonOptions,
        },
      },
      {
        resolve: { alias: { "#shell": here("./shell/fake-shell.ts") } },
        test: {
          name: "application",
          include: applicationTests,
          exclude: ignoredFiles,
          maxWorkers: "50%",
          sequence: { groupOrder: 2 },
          ...commonOptions,
          setupFiles: [...commonOptions.setupFiles, "tests/own-port.ts", "tests/print-logs.ts"],
        },
      },
    ],
  },
})
