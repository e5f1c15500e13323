import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { startApplication } from "./measure/application.ts"
import { openBareWindow } from "./measure/bare-window.ts"
import { spread } from "./measure/compare.ts"

export const name = "From the start to the first paint, against a bare browser window"

const runs = 5

export async function run(): Promise<string> {
  const homes = ["application", "browser"].map(name => mkdtempSync(join(tmpdir(), `tessro-bench-${name}-`)))
  const [applicationHome, browserHome] = homes as [string, string]
  const times: { application: number; bare: number }[] = []
  let memory = 0
  try {
    // The first start of all makes the browser's profile and is not counted.
    for (let number = 0; number <= runs; number++) {
      const application = await startApplication(applicationHome)
      if (number === runs) {
        await wait(5000)
        memory = application.memory()
      }
      await application.quit()
      const bare = await openBareWindow(browserHome)
      if (number > 0) times.push({ application: application.firstPaint, bare })
    }
  } finally {
    for (const home of homes) rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  }
  return [
    `application ${spread(times.map(time => time.application))} ms`,
    `bare window ${spread(times.map(time => time.bare))} ms`,
    `ratio ${spread(times.map(time => time.application / time.bare))}`,
    `main process after 5 s idle: ${Math.round(memory)} MB`,
  ].join("\n")
}
