import { spawnSync } from "node:child_process"
import { join } from "node:path"
import { expect, test } from "vitest"

test("after a failure, quitting reports the exit code that was set", () => {
  const code = `import { app } from ${JSON.stringify(join(import.meta.dirname, "app.ts"))}
    process.exitCode = 1
    app.quit()
    setInterval(() => {}, 1000)`
  const { status, stderr } = spawnSync(process.execPath, ["--input-type=module", "-e", code], {
    encoding: "utf8",
  })
  expect({ status, stderr }).toEqual({ status: 1, stderr: "" })
})
