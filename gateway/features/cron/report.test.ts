import { mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { start, startWithProvider } from "../../testing/chat.ts"
import type { TestGateway } from "../../testing/gateway.ts"
import { completion } from "../../testing/provider.ts"
import { installPlugin } from "../../testing/services/plugin.ts"
import { startTelegram } from "../../testing/services/telegram.ts"
import type { Job } from "./job.ts"

/** Never due by itself during a test. */
const task = {
  name: "News",
  schedule: { kind: "every", everyMs: 24 * 60 * 60_000, anchorMs: Date.now() },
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

test("a failure that repeats with each run is reported only once", async () => {
  const telegram = await startTelegram()
  onTestFinished(telegram.close)
  const config = { channels: { telegram: telegram.account } }
  const gateway = await start({ config, env: telegram.env })
  const job = await add(gateway, { channel: "telegram", to: "42" })
  const failingTurns = (message: string) => [[{ error: { message } }]]
  const done = [[{ text: "Done" }]]
  const days = [
    failingTurns("No key"),
    failingTurns("No key"),
    failingTurns("Busy, try again in 1.2s"),
    failingTurns("Busy, try again in 14s"),
    failingTurns("No money"),
    failingTurns("No key"),
    done,
    done,
    failingTurns("No key"),
  ]
  for (const turns of days) {
    gateway.setTurns(turns)
    await run(gateway, job)
  }
  const failureReport = (reason: string) => `The task "News" failed: ${reason}`
  expect(telegram.sentByBot().map(({ text }) => text)).toEqual([
    failureReport("No key"),
    failureReport("Busy, try again in 1.2s"),
    failureReport("No money"),
    failureReport("No key"),
    "Done",
    "Done",
    failureReport("No key"),
  ])

  gateway.setTurns(failingTurns("No key"))
  await gateway.call("cron.update", { id: job.id, patch: { delivery: { to: "43" } } })
  await run(gateway, job)
  expect(telegram.sentByBot().at(-1)).toEqual({ to: "43", text: failureReport("No key") })
})

test("a task's model may attach files to a report in the application, but not in a messenger", async () => {
  const telegram = await startTelegram()
  onTestFinished(telegram.close)
  const reply = { events: [...completion.text("Done"), completion.end()] }
  const { gateway, provider, configWith } = await startWithProvider([reply], {}, {}, telegram.env)
  gateway.configure({ ...configWith({}), channels: { telegram: telegram.account } })
  for (const mode of ["none", "announce"])
    await run(gateway, await add(gateway, { mode, channel: "telegram", to: "42" }))
  const systemPrompts = provider.requests.map(({ body }) => body.messages[0].content)
  expect(systemPrompts.map(text => /a line of its own: MEDIA:/.test(text))).toEqual([true, false])
  expect(systemPrompts.map(text => text.includes("without Markdown"))).toEqual([false, true])
})

test("a reply to a task's report in a messenger reaches the model with that report", async () => {
  const telegram = await startTelegram()
  onTestFinished(telegram.close)
  const reply = { events: [...completion.text("Rain\nfrom noon"), completion.end()] }
  const { gateway, provider, configWith } = await startWithProvider([reply], {}, {}, telegram.env)
  gateway.configure({ ...configWith({}), channels: { telegram: { ...telegram.account, allowFrom: ["42"] } } })
  await run(gateway, await add(gateway, { channel: "telegram", to: "42" }))
  telegram.sendToBot("42", "Until when?")
  await gateway.until(() => telegram.sentByBot().length === 2)
  expect(provider.requests.at(-1)!.body.messages[0].content).toContain(
    'The task "News":\n> Rain\n> from noon',
  )
})

test("a report to a deleted messenger fails with the advice to choose another channel", async () => {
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
