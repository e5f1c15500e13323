import { mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { start } from "../../testing/chat.ts"
import type { TestGateway } from "../../testing/gateway.ts"
import { installPlugin } from "../../testing/services/plugin.ts"
import { startTelegram } from "../../testing/services/telegram.ts"
import type { Job } from "./job.ts"

const task = {
  name: "News",
  schedule: { kind: "cron", expr: "0 9 * * *" },
  payload: { kind: "agentTurn", message: "What is new?" },
}

const add = (gateway: TestGateway, delivery: object): Promise<Job> =>
  gateway.call("cron.add", { ...task, delivery: { mode: "announce", ...delivery } }) as Promise<never>

const stateOf = async (gateway: TestGateway, { id }: Job): Promise<Job["state"]> => {
  const { jobs } = await gateway.call("cron.list")
  return jobs.find((job: Job) => job.id === id).state
}

async function run(gateway: TestGateway, job: Job) {
  const { lastRunAtMs } = await stateOf(gateway, job)
  await gateway.call("cron.run", { id: job.id, mode: "force" })
  const isOver = async () => {
    const state = await stateOf(gateway, job)
    return state.lastRunAtMs !== lastRunAtMs && !state.unreported?.length
  }
  await expect.poll(isOver).toBe(true)
}

test("a phone hears once of a failure that each run has", async () => {
  const telegram = await startTelegram()
  onTestFinished(telegram.close)
  const config = { channels: { telegram: telegram.account } }
  const gateway = await start({ config, env: telegram.env })
  const job = await add(gateway, { channel: "telegram", to: "42" })
  const fails = (message: string) => [[{ error: { message } }]]
  const done = [[{ text: "Done" }]]
  const days = [
    fails("No key"),
    fails("No key"),
    fails("No money"),
    fails("No key"),
    done,
    done,
    fails("No key"),
  ]
  for (const turns of days) {
    gateway.setTurns(turns)
    await run(gateway, job)
  }
  const failed = (reason: string) => `The task "News" failed: ${reason}`
  expect(telegram.heard().map(({ text }) => text)).toEqual([
    failed("No key"),
    failed("No money"),
    failed("No key"),
    "Done",
    "Done",
    failed("No key"),
  ])

  gateway.setTurns(fails("No key"))
  await gateway.call("cron.update", { id: job.id, patch: { delivery: { to: "43" } } })
  await run(gateway, job)
  expect(telegram.heard().at(-1)).toEqual({ to: "43", text: failed("No key") })
})

test("a task whose messenger was deleted says what to do", async () => {
  const home = mkdtempSync(join(tmpdir(), "reports-"))
  installPlugin(home, "discord")
  const gateway = await start({
    home,
    config: { plugins: { allow: ["wecom"] } },
    turns: [[{ text: "Done" }]],
  })
  const job = await add(gateway, { channel: "discord", to: "channel:1" })
  await run(gateway, job)
  expect((await stateOf(gateway, job)).lastError).toBe(
    "Discord is no longer connected. Choose another channel for this task.",
  )
})
