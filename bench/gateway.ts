import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Application, untilPortIsFree } from "../main/gateway/manager/testing/faults-application.ts"
import { spread } from "./measure/compare.ts"

const runs = 5

export const name = "The gateway's start and its recovery"

async function measure() {
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  const application = new Application(home)
  const sinceNow = async (end: Promise<unknown>) => {
    const begun = performance.now()
    await end
    return performance.now() - begun
  }
  try {
    const start = application.run("start")
    const { pid } = await application.untilStatus("a spawned gateway", status => status.pid)
    const spawnToReady = await sinceNow(application.untilReady())
    await start
    process.kill(pid!, "SIGKILL")
    const killToReady = await sinceNow(application.untilReady(pid))
    return { spawnToReady, killToReady }
  } finally {
    await application.end()
    rmSync(home, { recursive: true, force: true })
  }
}

/** The recovery's time includes a pause of one second before the first reconnect. */
export async function run(): Promise<string> {
  await untilPortIsFree()
  const results = []
  for (let count = 0; count < runs; count++) results.push(await measure())
  return [
    `gateway: spawn to ready: ${spread(results.map(result => result.spawnToReady))} ms`,
    `gateway: kill to ready again: ${spread(results.map(result => result.killToReady))} ms`,
  ].join("\n")
}
