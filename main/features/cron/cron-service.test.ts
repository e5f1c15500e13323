import { beforeEach, expect, test, vi } from "vitest"
import { logger } from "../../core/logger.ts"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { createCronHostService } from "./cron-service.ts"

const rpc = vi.fn<(method: string, params?: unknown) => Promise<unknown>>()
const cron = createCronHostService({ rpc })
const sent = (method: string) =>
  rpc.mock.calls.filter(([name]) => name === method).map(([, params]) => params)

const home = temporaryHome()
const write = (path: string, content: string | object) => home.write(`.brantlix/${path}`, content)
beforeEach(() => void rpc.mockReset())

const job = {
  id: "a",
  name: "News",
  schedule: { kind: "cron", expr: "0 9 * * *" },
  payload: { kind: "agentTurn", message: "What is new?" },
  delivery: { mode: "none" },
  enabled: true,
  agentId: "main",
  createdAtMs: 0,
  state: { lastRunAtMs: 1000, lastStatus: "error", lastError: "Channel is required" },
}
const toWeChat = { mode: "announce", channel: "brantlix-weixin", to: "me" }

test("tasks are listed in the page's format, and an invalid one doesn't hide the others", async () => {
  const odd = {
    id: "odd",
    schedule: 5,
    state: { lastRunAtMs: "soon", nextRunAtMs: 1e300 },
    createdAtMs: null,
  }
  const schedule = { kind: "every", everyMs: 5, anchorMs: null }
  const interval = { ...job, id: "b", agentId: "Research", schedule }
  rpc.mockResolvedValue({
    jobs: [{ ...job, delivery: { ...toWeChat, accountId: "x" } }, null, odd, interval],
  })
  const [first, second, third, ...rest] = await cron.list()
  expect(first).toMatchObject({
    message: "What is new?",
    delivery: { mode: "announce", channel: "wechat", to: "me", accountId: "x" },
    target: { channelType: "wechat", channelId: "x", channelName: "wechat", recipient: "me" },
    lastRun: { time: "1970-01-01T00:00:01.000Z", success: false, error: "Channel is required" },
  })
  expect(second).toMatchObject({ id: "odd", schedule: "", agentId: "main", nextRun: undefined })
  expect(third!.schedule).toEqual({ kind: "every", everyMs: 5 })
  expect(third!.agentId).toBe("research")
  expect(rest).toEqual([])
})

test("without the gateway, tasks are read from its file, and not repaired", async () => {
  rpc.mockRejectedValue(new Error("Gateway not connected"))
  expect(await cron.list()).toEqual([])
  write("cron/cron.json", { jobs: [{ ...job, delivery: { mode: "announce" } }] })
  expect(await cron.list()).toMatchObject([{ id: "a", _fromFallback: true, delivery: { mode: "none" } }])
  expect(sent("cron.update")).toEqual([])
})

test("a corrupt file of tasks is an error, not an empty list", async () => {
  rpc.mockRejectedValue(new Error("cron.json cannot be read"))
  write("cron/cron.json", '{ "jobs": [{ "id": "a", "na')
  await expect(cron.list()).rejects.toThrow("cron.json is damaged")
})

test("tasks stored by older versions are repaired, by one pass at a time", async () => {
  write("brantlix.json", {
    bindings: [
      { agentId: "sales", match: { channel: "telegram" } },
      { agentId: "family", match: { channel: "brantlix-weixin", accountId: "home" } },
    ],
  })
  write("agents/main/sessions/sessions.json", {
    "agent:main:x": { deliveryContext: { to: "me", channel: "brantlix-weixin", accountId: "home" } },
  })
  const { agentId: _, ...ownerless } = job
  const list = () => [
    { ...job, delivery: { mode: "announce" } },
    { ...ownerless, id: "b", delivery: { mode: "announce", channel: "telegram" } },
    { ...ownerless, id: "c", delivery: toWeChat },
    { ...ownerless, id: "d", delivery: { mode: "announce", channel: "discord" } },
    { ...ownerless, id: "e", delivery: toWeChat, sessionTarget: "main" },
  ]
  rpc.mockImplementation(async method => {
    if (method === "cron.list") return list()
    throw new Error("No answer")
  })
  const warn = vi.spyOn(logger, "warn").mockImplementation(() => {})
  const [[first]] = await Promise.all([cron.list(), cron.list()])
  expect(first).toMatchObject({ delivery: { mode: "none" }, lastRun: { success: true, error: undefined } })
  await expect.poll(() => sent("cron.update")).toHaveLength(3)
  expect(sent("cron.update")).toEqual([
    { id: "a", patch: { delivery: { mode: "none" } } },
    { id: "b", patch: { agentId: "sales" } },
    { id: "c", patch: { agentId: "family", delivery: { accountId: "home" } } },
  ])

  // Each repair fails again, but is logged only once. A list that is requested during a repair doesn't start another.
  const listAgain = async () => {
    await cron.list()
    return sent("cron.update").length
  }
  await expect.poll(listAgain).toBeGreaterThanOrEqual(6)
  expect(warn.mock.calls.flat()).toEqual(
    ["a", "b", "c"].map(id => `The scheduled task "${id}" could not be repaired: No answer`),
  )
})

test("new and changed tasks are sent in the gateway's format", async () => {
  rpc.mockResolvedValue(job)
  const { name, enabled } = job
  const delivery = { mode: "announce", channel: " wechat ", to: "me", accountId: "" } as const
  await cron.create({ name, enabled, message: "Hi", schedule: "* * * * *", delivery, agentId: " " })
  expect(sent("cron.add")).toEqual([
    {
      name,
      enabled,
      schedule: { kind: "cron", expr: "* * * * *" },
      payload: { kind: "agentTurn", message: "Hi" },
      wakeMode: "next-heartbeat",
      sessionTarget: "isolated",
      agentId: "main",
      delivery: toWeChat,
    },
  ])
  await cron.update({ id: " a ", input: { name, message: "Hi", delivery } })
  await cron.update({ id: "a", input: { schedule: "0 9 * * *", delivery: { mode: "none" } } })
  expect(sent("cron.update")).toEqual([
    {
      id: "a",
      patch: {
        name,
        payload: { kind: "agentTurn", message: "Hi" },
        delivery: { ...toWeChat, accountId: "" },
      },
    },
    { id: "a", patch: { schedule: job.schedule, delivery: { mode: "none" } } },
  ])
  rpc.mockResolvedValue(null)
  await expect(cron.update({ id: "a", input: {} })).rejects.toThrow("Cron update returned an invalid job")
  await expect(cron.trigger({ id: " " })).rejects.toThrow("id is required")
})

const run = { jobId: "a", action: "finished", ts: 1_700_000_000, status: "ok", sessionId: "r1" }
const runs = [
  {
    ...run,
    sessionId: "r2",
    ts: 1_700_000_100_000,
    status: "error",
    summary: "run failed: no",
    durationMs: 20,
  },
  { ...run, summary: " All quiet ", durationMs: 1234, provider: "openai", model: "gpt" },
  { ...run, jobId: "b" },
  { ...run, action: "started" },
  { ...run, ts: "never" },
]

test("a task's history is read from the log of its runs", async () => {
  rpc.mockResolvedValue({ jobs: [job] })
  write("cron/runs/a.jsonl", `${runs.map(line => JSON.stringify(line)).join("\n")}\n{"cut`)
  const sessionKey = "agent:main:cron:a"
  const history = async (payload: object) => {
    const response = await cron.sessionHistory({ sessionKey, ...payload })
    return "messages" in response ? response.messages.map(({ id, content }) => [id, content]) : response
  }
  const all = [
    ["cron-meta-a", "Scheduled task: News\nPrompt: What is new?"],
    ["cron-run-r1", "All quiet\n\nDuration: 1.2s | Model: openai/gpt"],
    ["cron-run-r2", "run failed: no\n\nDuration: 20ms"],
  ]
  expect(await history({})).toEqual(all)
  expect(await history({ limit: 0 })).toEqual(all.slice(-1))
  expect(await history({ sessionKey: `${sessionKey}:run:r1` })).toEqual(all.slice(0, 2))
  const invalid = "agent:..:cron:a"
  expect(await history({ sessionKey: invalid })).toEqual({
    success: false,
    error: `Invalid cron sessionKey: ${invalid}`,
  })
})

test("the history of a task without finished runs has a placeholder", async () => {
  rpc.mockRejectedValue(new Error("Gateway not connected"))
  const of = async (sessionKey: string) => {
    const response = await cron.sessionHistory({ sessionKey })
    return "messages" in response && response.messages.map(({ id }) => id)
  }
  expect(await of("agent:main:cron:new")).toEqual(["cron-empty-new"])
  write("agents/main/sessions/sessions.json", {
    "agent:main:cron:new": { label: "Cron: News", updatedAt: 5 },
  })
  expect(await of("agent:main:cron:new")).toEqual(["cron-meta-new"])
  rpc.mockResolvedValue([{ id: "new", state: { runningAtMs: 1e12 } }])
  expect(await of("agent::cron:new")).toEqual(["cron-running-new"])
})
