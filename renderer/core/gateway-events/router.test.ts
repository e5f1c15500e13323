import i18next from "i18next"
import { beforeAll, beforeEach, expect, test, vi } from "vitest"
import type { CronResult } from "../../../common/cron-result.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import common from "../../locales/en/common.json" with { type: "json" }
import type { Receivers } from "./receivers.ts"
import { createGatewayRouter } from "./router.ts"

const chat = {
  sessions: [{ key: "agent:main:main" }, { key: "agent:main:other" }],
  currentSessionKey: "agent:main:main",
  currentAgentId: "main",
  activeRunId: "active" as string | null,
  sessionLastActivity: {} as Record<string, number>,
  loadSessions: vi.fn(async () => {}),
  loadHistory: vi.fn(async (_quiet?: boolean) => {}),
  handleChatEvent: vi.fn(),
  handleRuntimeEvent: vi.fn(),
  handleAdmission: vi.fn(),
  refreshAdmissions: vi.fn(async () => {}),
}
const syncCachedSessionRunIdle = vi.fn()
const fetchCronSessionHistory = vi.fn()
const notify = vi.fn()
const notifyPages = vi.fn()
let gatewayReady = true

const receivers: Receivers = {
  chat: async () => ({ getState: () => chat, setState: change => Object.assign(chat, change) }),
  backgroundRuns: async () => ({ syncCachedSessionRunIdle }),
  cronHistory: async () => ({ fetchCronSessionHistory, messageContentText: String }),
}
const newRouter = () =>
  createGatewayRouter({
    isGatewayReady: () => gatewayReady,
    receivers,
    now: () => 5000,
    notify,
    notifyPages,
  })

beforeAll(() => i18next.init({ lng: "en", resources: { en: { common } } }))
beforeEach(() => {
  vi.clearAllMocks()
  chat.activeRunId = "active"
  chat.sessionLastActivity = {}
  gatewayReady = true
})

/** Waits for the work that the handlers have started, since they return nothing. */
const settled = () => new Promise(resolve => setTimeout(resolve))

test("a step that arrives both as notification and as chat message is handled once", async () => {
  const router = newRouter()
  const step = { runId: "r", sessionKey: "s", seq: 1, state: "delta", message: { text: "a" } }
  router.notification({ method: "chat", params: { ...step, data: { phase: "run.started", extra: 1 } } })
  router.chatMessage({ message: step })
  await settled()
  expect(chat.handleChatEvent.mock.calls).toEqual([[expect.objectContaining({ ...step, extra: 1 })]])
  expect(notifyPages).toHaveBeenCalledOnce()
  expect(chat.sessionLastActivity).toEqual({ s: 5000 })
})

test.each([
  ["a message without a state", { message: { role: "assistant", content: "hi" }, runId: "r" }],
  ["a message without a wrapper", { role: "assistant", content: "hi", runId: "r" }],
])("%s is passed to the chat as a final reply", async (_what, payload) => {
  newRouter().chatMessage(payload)
  await settled()
  const message = "message" in payload ? payload.message : payload
  expect(chat.handleChatEvent.mock.calls).toEqual([[{ state: "final", message, runId: "r" }]])
})

test.each([
  { method: "agent", params: { state: "final", runId: "r" } },
  { method: "chat", params: [{ state: "final" }] },
])("%j isn't handled as a chat event", async notification => {
  const router = newRouter()
  router.notification(notification)
  router.chatMessage({ message: null })
  await settled()
  expect(chat.handleChatEvent).not.toHaveBeenCalled()
})

const started = { type: "run.started", runId: "r" } as const
const ended = { type: "run.ended", runId: "r", status: "completed" } as const

test.each<[RuntimeEvent, { list: boolean; history: boolean; idle: boolean }]>([
  [
    { ...started, sessionKey: "agent:main:main" },
    { list: false, history: false, idle: false },
  ],
  [
    { ...started, sessionKey: "agent:main:new" },
    { list: true, history: false, idle: false },
  ],
  [
    { ...ended, sessionKey: "agent:main:main" },
    { list: false, history: true, idle: false },
  ],
  [
    { ...ended, sessionKey: "agent:main:other" },
    { list: true, history: false, idle: true },
  ],
  [
    { ...ended, runId: "active" },
    { list: false, history: true, idle: false },
  ],
  [
    { type: "assistant.delta", runId: "r", sessionKey: "agent:main:new" },
    { list: false, history: false, idle: false },
  ],
])("the event %j causes the updates %j", async (event, { list, history, idle }) => {
  // The store's handler ends the run, so the router must read `activeRunId` before it.
  chat.handleRuntimeEvent.mockImplementation(() => Object.assign(chat, { activeRunId: null }))
  newRouter().runtimeEvent({ ...event, ts: 700 })
  await settled()
  expect(chat.handleRuntimeEvent).toHaveBeenCalledOnce()
  expect(chat.loadSessions).toHaveBeenCalledTimes(Number(list))
  expect(chat.loadHistory.mock.calls).toEqual(history ? [[true]] : [])
  expect(syncCachedSessionRunIdle).toHaveBeenCalledTimes(Number(idle))
  expect(chat.sessionLastActivity).toEqual(event.sessionKey ? { [event.sessionKey]: 700 } : {})
})

test("the list of chats isn't loaded before the gateway is ready", async () => {
  gatewayReady = false
  newRouter().runtimeEvent({ ...started, sessionKey: "agent:main:new" })
  await settled()
  expect(chat.loadSessions).not.toHaveBeenCalled()
})

const result: CronResult = {
  agentId: "main",
  jobId: "j",
  sessionKey: "agent:main:cron:j",
  status: "completed",
  historyState: "available",
  deliveryId: "d",
}
const history = [
  { role: "assistant", content: "First" },
  { role: "assistant", content: " Last " },
  { role: "assistant", content: " " },
  { role: "user", content: "Question" },
]

test.each([
  ["the result text", { resultText: " Done " }, [], "Done"],
  ["the last reply in the history", {}, history, "Last"],
  ["that there is no text", {}, [], common.cronResult.completedEmpty],
  ["that the history is unavailable", {}, new Error("offline"), common.cronResult.unavailable],
  ["the reason for a failure", { status: "error", errorText: " quota " }, new Error("offline"), "quota"],
  ["a failure without a reason", { status: "error" }, new Error("offline"), common.cronResult.failed],
] as const)("the notice of a scheduled task shows %s", async (_what, change, messages, text) => {
  vi.spyOn(console, "warn").mockImplementation(() => {})
  fetchCronSessionHistory.mockImplementation(async () => {
    if (messages instanceof Error) throw messages
    return messages
  })
  const router = newRouter()
  await router.cronResult({ ...result, ...change })
  await router.cronResult({ ...result, ...change })
  expect(notify.mock.calls).toEqual([[text, { id: "cron:agent:main:cron:j" }]])
  await settled()
  expect(chat.loadSessions).toHaveBeenCalledOnce()
})

test("an error in the chat store is caught", async () => {
  vi.spyOn(console, "debug").mockImplementation(() => {})
  chat.handleRuntimeEvent.mockImplementation(() => {
    throw new Error("broken")
  })
  const router = newRouter()
  router.runtimeEvent({ ...ended, sessionKey: "s" })
  router.gatewayReady()
  await settled()
})
