import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { timeBareWindow } from "./bare-window.ts"
import { spread } from "./compare.ts"

const runs = 5

/**
 * Starts the application and a bare browser window in turn. `start` also ends the application, and resolves with the
 * milliseconds to compare. `isLast` is set in the last run, for what is measured only once.
 */
export async function againstBareWindow(
  start: (home: string, isLast: boolean) => Promise<number>,
): Promise<string> {
  const homes = ["application", "browser"].map(name => mkdtempSync(join(tmpdir(), `tessro-bench-${name}-`)))
  const [applicationHome, browserHome] = homes as [string, string]
  const times: { application: number; bare: number }[] = []
  try {
    // The first start creates the browser's profile, and isn't counted.
    for (let number = 0; number <= runs; number++) {
      const application = await start(applicationHome, number === runs)
      const bare = await timeBareWindow(browserHome)
      if (number > 0) times.push({ application, bare })
    }
  } finally {
    for (const home of homes) rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  }
  return [
    `application ${spread(times.map(time => time.application))} ms`,
    `bare window ${spread(times.map(time => time.bare))} ms`,
    `ratio ${spread(times.map(time => time.application / time.bare))}`,
  ].join("\n")
}
