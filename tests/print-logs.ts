import { afterEach } from "vitest"

/** Prints the application's log if a test has failed. */
afterEach(async ({ task }) => {
  if (task.result?.state !== "fail") return
  const { newestApplication } = await import("./start-application.ts")
  if (newestApplication) console.log(newestApplication.log())
})
