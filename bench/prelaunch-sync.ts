/*
 * Starts the application again and again in one home, and reads two durations from its log each
 * time. The starts share the home, so that the counted ones find what the earlier ones have left
 * there. Each start is ended before the next begins.
 */
import { rmSync } from "node:fs"
import { setTimeout as wait } from "node:timers/promises"
import { makeHome } from "../tests/homes/make-home.ts"
import { startApplication } from "../tests/start-application.ts"
import { spread } from "./measure/compare.ts"

const runs = 5

export const name = "What is put in order before the gateway starts, when there is nothing to do"

/** Starts the application with five messengers, as its user does each day. */
export async function run(): Promise<string> {
  const home = makeHome("2026.6.5")
  const times: { upkeep: number; spawnToReady: number }[] = []
  try {
    // The first starts don't count: they have much to do.
    for (let number = -2; number < runs; number++) {
      const application = await startApplication(home, {})
      // Looks at the log every 25 ms until it has the field with a number: `"spawnToReadyMs": 840`
      // gives 840.
      const read = async (field: string) => {
        for (;;) {
          const found = new RegExp(`"${field}": (\\d+)`).exec(application.log())
          if (found) return Number(found[1])
          await wait(25)
        }
      }
      // Read in the uncounted starts too, so that these also last until the gateway is ready and
      // can finish their work.
      const spawnToReady = await read("spawnToReadyMs")
      // Drops the starts -2 and -1, which leaves five.
      if (number >= 0) times.push({ upkeep: await read("prelaunchSyncMs"), spawnToReady })
      await application.end()
    }
  } finally {
    rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  }
  return [
    `upkeep: ${spread(times.map(time => time.upkeep))} ms`,
    `gateway: spawn to ready in the same starts: ${spread(times.map(time => time.spawnToReady))} ms`,
  ].join("\n")
}
