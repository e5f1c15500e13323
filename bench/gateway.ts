import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { startGateway } from "../gateway/testing/gateway.ts"
import { Application, untilPortIsFree } from "../main/gateway/manager/testing/faults-application.ts"
import { spread } from "./measure/compare.ts"
import { writeLongSession } from "./measure/long-session.ts"

const runs = 5
const steps = 50
const messageCount = 5000

export const name = "The gateway's start, its recovery and what it adds to each step of a run"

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

/** The time of a step whose model and tool take none, in a new chat and in a long one. */
async function measureSteps() {
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  const long = "agent:main:long"
  writeLongSession(home, long, messageCount)
  const call = { tool: { name: "list", input: { step: "{n}" } } }
  const gateway = await startGateway({ home, turns: [[{ repeat: steps, steps: [call] }]] })
  const timeRun = async (sessionKey: string, runId: string) => {
    const begun = performance.now()
    await gateway.call("chat.send", { sessionKey, message: "Go", idempotencyKey: runId })
    await gateway.event("chat.admission", told => told.runId === runId && told.state === "completed")
    return (performance.now() - begun) / steps
  }
  const times = { short: [] as number[], long: [] as number[] }
  try {
    for (let run = 0; run < runs; run++) {
      times.short.push(await timeRun(`agent:main:short-${run}`, `short-${run}`))
      times.long.push(await timeRun(long, `long-${run}`))
    }
    return times
  } finally {
    await gateway.remove()
  }
}

/** One second of the second time is the pause before the first reconnect. */
export async function run(): Promise<string> {
  await untilPortIsFree()
  const results = []
  for (let count = 0; count < runs; count++) results.push(await measure())
  const step = await measureSteps()
  return [
    `gateway: spawn to ready: ${spread(results.map(result => result.spawnToReady))} ms`,
    `gateway: kill to ready again: ${spread(results.map(result => result.killToReady))} ms`,
    `gateway: one step in a new chat: ${spread(step.short)} ms`,
    `gateway: one step in a chat of ${messageCount} messages: ${spread(step.long)} ms`,
  ].join("\n")
}
