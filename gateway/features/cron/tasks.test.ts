import { appendFileSync, existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { ended, send, start } from "../../testing/chat.ts"
import type { TestGateway } from "../../testing/gateway.ts"
import { completion, startProvider } from "../../testing/provider.ts"
import type { Messenger } from "../../testing/services/messenger.ts"
import { startTelegram } from "../../testing/services/telegram.ts"
import type { Sent } from "../../testing/socket.ts"
import type { Job } from "./job.ts"
import type { RunLine } from "./run-log.ts"

const minute = 60_000
const hour = 60 * minute
async function openTelegram() {
  const telegram = await startTelegram()
  onTestFinished(telegram.close)
  return telegram
}

/** Due from tomorrow on, so never by itself during a test. */
const daily = {
  name: "News",
  schedule: { kind: "every", everyMs: 24 * hour, anchorMs: Date.now() },
  payload: { kind: "agentTurn", message: "What is new?" },
}
const everyMinute = { ...daily, schedule: { kind: "cron", expr: "* * * * *" } }
const toTelegram = { mode: "announce", channel: "telegram", to: "42" }

const add = (gateway: TestGateway, job: object) => gateway.call("cron.add", job) as Promise<Job>
const find = async (gateway: TestGateway, { id }: Job): Promise<Job> => {
  const { jobs } = await gateway.call("cron.list", { includeDisabled: true })
  return jobs.find((job: Job) => job.id === id)
}
const chatOf = ({ id, agentId = "main" }: Job) => `agent:${agentId}:cron:${id}`

function log(gateway: TestGateway, { id }: Job): RunLine[] {
  const file = gateway.path("cron", "runs", `${id}.jsonl`)
  if (!existsSync(file)) return []
  const lines = readFileSync(file, "utf8").trim().split("\n")
  return lines.map(line => JSON.parse(line))
}
const logged = (gateway: TestGateway, job: Job, count: number) =>
  gateway.until(() => log(gateway, job).length >= count && log(gateway, job), `${count} lines in the log`)

const waitForReports = (gateway: TestGateway, messenger: Messenger, count: number) =>
  gateway.until(() => messenger.sentByBot().length >= count && messenger.sentByBot(), "a report")

test("a task runs when it is due, and once after missed times, each time with an empty context", async () => {
  const provider = await startProvider(
    { events: [completion.text("First"), completion.end()].flat() },
    { events: [completion.text("Second"), completion.end()].flat() },
  )
  const telegram = await openTelegram()
  onTestFinished(provider.close)
  const config = {
    channels: { telegram: { ...telegram.account, allowFrom: ["42"] } },
    models: {
      providers: { acme: { baseUrl: `${provider.url}/v1`, api: "openai-completions", apiKey: "k" } },
    },
    agents: { defaults: { model: "acme/large" } },
  }
  const options = { config, env: telegram.env }
  const gateway = await start(options)
  // Due half an hour from now, so never by itself during this test.
  const expr = `${(new Date().getMinutes() + 30) % 60} * * * *`
  const job = await add(gateway, { ...daily, schedule: { kind: "cron", expr }, delivery: toTelegram })
  gateway.control({ clockOffsetMs: hour })
  expect(await waitForReports(gateway, telegram, 1)).toEqual([{ to: "42", text: "First" }])
  const [line] = await logged(gateway, job, 1)
  expect(line).toMatchObject({ status: "ok", summary: "First", provider: "acme", sessionKey: chatOf(job) })
  const { state } = await find(gateway, job)
  expect(state).toMatchObject({ lastStatus: "ok" })
  expect(state.nextRunAtMs! % minute).toBe(0)
  expect(state.nextRunAtMs).toBeGreaterThan(Date.now() + hour)
  await gateway.end()

  const later = await start({ ...options, home: gateway.home, control: { clockOffsetMs: 6 * hour } })
  await waitForReports(later, telegram, 2)
  expect(await logged(later, job, 2)).toHaveLength(2)
  const texts = later.transcript(chatOf(job)).flatMap(({ message }) => message?.content[0].text ?? [])
  expect(texts).toEqual(["What is new?", "First", "What is new?", "Second"])
  expect(JSON.stringify(provider.requests[1]!.body.messages)).not.toContain("First")

  await send(later, "From now on only good news", chatOf(job))
  const systemPrompts = provider.requests.map(({ body }) => body.messages[0].content as string)
  // Each run is told where to leave notes for the next one, and the user's chat that they don't reach the next run.
  expect(systemPrompts.map(text => text.includes(`task-${job.id}.md`))).toEqual([true, true, false])
  expect(systemPrompts.map(text => text.includes("belongs into the task's message"))).toEqual([
    false,
    false,
    true,
  ])
})

test("a task missed on Friday evening runs on Monday, and its prompt says when it was due", async () => {
  const gateway = await start()
  const due = new Date(Date.now() + hour)
  const expr = `${due.getMinutes()} ${due.getHours()} * * ${due.getDay()}`
  const job = await add(gateway, { ...daily, schedule: { kind: "cron", expr } })
  await gateway.end()

  const turns = [[{ text: "Much" }]]
  const monday = await start({ home: gateway.home, turns, control: { clockOffsetMs: 63 * hour } })
  await logged(monday, job, 1)
  const [{ message }] = monday.transcript(chatOf(job)).filter(record => record.message) as [Sent]
  const date = due.toLocaleDateString("en", { dateStyle: "full" })
  expect(message.content[0].text).toContain(`What is new?\n\n(This was due on ${date} at `)
  expect((await find(monday, job)).state.nextRunAtMs).toBeGreaterThan(Date.now() + 7 * 24 * hour)
})

test.each(["SIGKILL", "SIGTERM"] as const)(
  "a run that is interrupted by %s is logged as failed and not repeated",
  async signal => {
    const gateway = await start({ turns: [[{ stall: true }]] })
    const job = await add(gateway, daily)
    const { runId } = await gateway.call("cron.run", { id: job.id, mode: "force" })
    await expect(gateway.call("cron.run", { id: job.id })).rejects.toThrow("already running")
    await gateway.event("agent", payload => payload.runId === runId)
    await gateway.end(signal)

    const later = await start({ home: gateway.home, turns: [[{ text: "Again" }]] })
    const [line] = await logged(later, job, 1)
    expect(line).toMatchObject({
      status: "error",
      error: expect.stringContaining("The gateway ended"),
      sessionId: runId,
    })
    const { state } = await find(later, job)
    expect(state).toMatchObject({ lastStatus: "error", nextRunAtMs: job.state.nextRunAtMs })
    expect(state.runningAtMs).toBeUndefined()
    expect(log(later, job)).toHaveLength(1)
  },
)

test("a report that can't be sent is logged as an error, without running the agent again", async () => {
  const telegram = await openTelegram()
  const gateway = await start({ turns: [[{ text: "Done" }]], env: telegram.env })
  const job = await add(gateway, { ...daily, delivery: toTelegram })
  const withoutChannel = await add(gateway, { ...daily, delivery: { mode: "announce" } })
  for (const { id } of [job, withoutChannel]) await gateway.call("cron.run", { id, mode: "force" })
  expect((await logged(gateway, withoutChannel, 2))[1]).toMatchObject({ error: "Channel is required" })
  await logged(gateway, job, 1)
  gateway.control({ clockOffsetMs: 11 * minute })
  const [first, second] = await logged(gateway, job, 2)
  expect(first).toMatchObject({ status: "ok", summary: "Done" })
  expect(second).toMatchObject({ status: "error", error: expect.stringContaining("is no longer connected") })
  expect(second).not.toHaveProperty("sessionId")
  await gateway.event("agent", payload => payload.data.error?.includes("is no longer connected"))
  expect((await find(gateway, job)).state).toMatchObject({ lastStatus: "error" })
})

test("a report that wasn't sent before a crash arrives after the restart", async () => {
  const telegram = await openTelegram()
  const gateway = await start({ turns: [[{ text: "Done" }]] })
  const job = await add(gateway, { ...daily, delivery: toTelegram })
  await gateway.call("cron.run", { id: job.id, mode: "force" })
  await logged(gateway, job, 1)
  await gateway.end("SIGKILL")
  const config = { channels: { telegram: telegram.account } }
  const later = await start({ home: gateway.home, config, env: telegram.env })
  expect(await waitForReports(later, telegram, 1)).toEqual([{ to: "42", text: "Done" }])
  await expect.poll(async () => (await find(later, job)).state.unreported).toEqual([])
  expect(log(later, job)).toHaveLength(1)
})

test("cron.update merges the delivery, reschedules the task, and refuses invalid changes", async () => {
  const gateway = await start({ turns: [[{ text: "Done" }]] })
  const job = await add(gateway, { ...daily, delivery: { ...toTelegram, accountId: "work" } })
  const update = (patch: object) => gateway.call("cron.update", { id: job.id, patch }) as Promise<Job>
  expect((await update({ delivery: { accountId: "home" } })).delivery).toEqual({
    ...toTelegram,
    accountId: "home",
  })
  expect((await update({ delivery: { accountId: "" } })).delivery).toEqual(toTelegram)
  const { state } = await update({ enabled: false })
  expect(state.nextRunAtMs).toBeUndefined()
  expect((await gateway.call("cron.list")).jobs).toEqual([])
  gateway.control({ clockOffsetMs: 48 * hour })
  const moved = () => update({ enabled: false }).then(({ updatedAtMs }) => updatedAtMs > Date.now() + minute)
  await expect.poll(moved).toBe(true)
  const resumed = await update({ enabled: true })
  expect(resumed.state.nextRunAtMs).toBeGreaterThan(Date.now() + 48 * hour)

  for (const [patch, message] of [
    [{ schedule: { kind: "cron", expr: "0 9 31 2 *" } }, "never comes"],
    [{ schedule: { kind: "every", everyMs: 1 } }, '"patch.schedule.everyMs"'],
    [{ schedule: { kind: "at", at: "2020-01-01" } }, "has passed"],
    [{ agentId: "../other" }, '"patch.agentId"'],
  ] as const)
    await expect(update(patch)).rejects.toThrow(message)
  await expect(add(gateway, { ...daily, name: " " })).rejects.toThrow('"name"')
  expect(await find(gateway, job)).toEqual(resumed)
})

test("setting the clock back recalculates a task's next time", async () => {
  const gateway = await start({ turns: [[{ text: "Done" }]] })
  const job = await add(gateway, daily)
  const at = new Date(Date.now() + 5 * hour).toISOString()
  const once = await add(gateway, { ...daily, schedule: { kind: "at", at } })
  const daysToNext = async () => ((await find(gateway, job)).state.nextRunAtMs! - Date.now()) / (24 * hour)
  gateway.control({ clockOffsetMs: 240 * hour })
  await expect.poll(daysToNext).toBeGreaterThan(9)
  await logged(gateway, once, 1)
  gateway.control({ clockOffsetMs: 0 })
  await expect.poll(daysToNext).toBeLessThan(2)
  expect((await find(gateway, once)).state.nextRunAtMs).toBeUndefined()
})

test("a task without a free slot starts as soon as there is one", async () => {
  const gateway = await start({
    config: { agents: { defaults: { maxConcurrent: 1 } } },
    turns: [[{ waitMs: 1000 }, { text: "Busy" }], [{ text: "Done" }]],
  })
  const job = await add(gateway, everyMinute)
  const runEnd = send(gateway, "Work")
  await gateway.event("agent", payload => payload.data.phase === "start")
  gateway.control({ clockOffsetMs: minute })
  await runEnd
  expect(await logged(gateway, job, 1)).toMatchObject([{ summary: "Done" }])
})

test("removing a task aborts its run and deletes its log, but keeps its chat", async () => {
  const gateway = await start({ turns: [[{ text: "Done" }], [{ stall: true }]] })
  const job = await add(gateway, daily)
  await gateway.call("cron.run", { id: job.id, mode: "force" })
  await logged(gateway, job, 1)
  const { runId } = await gateway.call("cron.run", { id: job.id, mode: "force" })
  await gateway.event("agent", payload => payload.runId === runId)
  await gateway.call("cron.remove", { id: job.id })
  await ended(gateway, runId)
  const end = await gateway.event("agent", payload => payload.runId === runId && payload.data.endedAt)
  expect(end.data).toMatchObject({ phase: "aborted", origin: "task" })
  expect(log(gateway, job)).toEqual([])
  expect((await gateway.call("sessions.list")).sessions).toMatchObject([
    { key: chatOf(job), label: "Cron: News" },
  ])
  expect((await gateway.call("cron.list", { includeDisabled: true })).jobs).toEqual([])
})

test("sessions.list has the workspace of the agent that runs a task", async () => {
  const config = { agents: { list: [{ id: "main" }, { id: "writer" }] } }
  const gateway = await start({ config, turns: [[{ text: "Done" }]] })
  const job = await add(gateway, { ...daily, agentId: "writer" })
  await gateway.call("cron.run", { id: job.id, mode: "force" })
  await logged(gateway, job, 1)
  expect(await gateway.call("sessions.list")).toMatchObject({
    sessions: [{ key: chatOf(job), workspacePath: "~/.brantlix/workspace-writer" }],
  })
})

test("a task of a deleted agent fails with an error, and doesn't recreate the agent's folder", async () => {
  const gateway = await start()
  const job = await add(gateway, { ...daily, agentId: "writer" })
  const { runId } = await gateway.call("cron.run", { id: job.id, mode: "force" })
  const end = await gateway.event("agent", payload => payload.runId === runId)
  expect(end.data).toMatchObject({ phase: "error", origin: "task", error: expect.stringContaining("writer") })
  expect(log(gateway, job)).toMatchObject([
    { status: "error", error: expect.stringContaining('"writer" no longer exists') },
  ])
  expect(existsSync(gateway.path("agents", "writer"))).toBe(false)
})

test("an invalid task in a file edited by hand doesn't stop the others, and isn't changed", async () => {
  const gateway = await start({ turns: [[{ text: "Done" }]] })
  const good = await add(gateway, everyMinute)
  const faulty = { ...daily, id: "typo", schedule: { kind: "cron", expr: "0 9 * *", note: "mine" } }
  const file = gateway.path("cron", "cron.json")
  const jobs = [faulty, { name: "no id" }, ...JSON.parse(readFileSync(file, "utf8")).jobs]
  writeFileSync(file, JSON.stringify({ jobs }))
  gateway.control({ clockOffsetMs: minute })
  await logged(gateway, good, 1)
  const { jobs: listed } = await gateway.call("cron.list")
  expect(listed[0].state).toMatchObject({ lastError: expect.stringContaining('"0 9 * *" is no schedule') })
  expect(JSON.parse(readFileSync(file, "utf8")).jobs.slice(0, 2)).toEqual(jobs.slice(0, 2))
})

test("a message in a task's chat continues the latest run's context, and isn't logged as a run", async () => {
  const gateway = await start({ turns: [[{ text: "Done" }]] })
  const job = await add(gateway, daily)
  await gateway.call("cron.run", { id: job.id, mode: "force" })
  await logged(gateway, job, 1)
  await send(gateway, "Tell me more", chatOf(job))
  expect(log(gateway, job)).toHaveLength(1)
  expect(gateway.transcript(chatOf(job)).map(({ type }) => type)).toEqual([
    "compaction",
    ...Array(4).fill("message"),
  ])
})

test("after 200 runs the oldest 100 are archived, but the user's messages stay in the chat", async () => {
  const gateway = await start({ turns: [[{ text: "Done" }]] })
  const job = await add(gateway, daily)
  const run = async (count: number) => {
    await gateway.call("cron.run", { id: job.id, mode: "force" })
    await logged(gateway, job, count)
  }
  await run(1)
  gateway.setTurns([[{ text: "It rains" }]])
  await send(gateway, "And the weather?", chatOf(job))
  gateway.setTurns([[{ text: "Done" }]])
  await run(2)
  const records = gateway.transcript(chatOf(job))
  const folder = gateway.path("agents", "main", "sessions")
  const transcript = join(folder, readdirSync(folder).find(name => name.endsWith(".jsonl"))!)
  const lastRun = records.slice(-3).map(record => `${JSON.stringify(record)}\n`)
  appendFileSync(transcript, lastRun.join("").repeat(198))
  // The archives of an earlier move, and of one that was interrupted after its first write.
  for (const time of ["2020", "2021"]) writeFileSync(`${transcript}.reset.${time}`, "")
  // The user's latest prompt still has no reply.
  gateway.setTurns([[{ waitMs: 500 }, { text: "Soon" }]])
  const prompt = { sessionKey: chatOf(job), message: "When does it stop?", idempotencyKey: "late" }
  await gateway.call("chat.send", prompt)
  await gateway.event("chat.admission", payload => payload.runId === "late" && payload.state === "running")
  await run(3)

  const texts = (records: Sent[]) =>
    records.filter(({ type }) => type === "message").map(({ message }) => message.content[0].text)
  const runs = (count: number) => Array(count).fill(["What is new?", "Done"]).flat()
  const left = texts(gateway.transcript(chatOf(job)))
  expect(left).toEqual([
    ...["And the weather?", "It rains"],
    ...runs(100),
    ...["When does it stop?", "Soon", "What is new?", "Soon"],
  ])
  const [aside, ...others] = readdirSync(folder).filter(name => name.includes(".reset."))
  const lines = readFileSync(join(folder, aside!), "utf8").trim().split("\n")
  expect(texts(lines.map(line => JSON.parse(line)))).toEqual(runs(100))
  expect(others).toEqual([])
})
