import i18next from "i18next"
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { fakeHost } from "../../core/stores/testing/fake-host.ts"
import common from "../../locales/en/common.json" with { type: "json" }
import { resetChatStateForAccountSwitch } from "../account-switch.ts"
import { sessionHooks } from "../session-hooks.ts"
import { syncCachedSessionRunIdle } from "../turn/background-turns.ts"
import { outboxMessagesOf, putIntoOutbox } from "../turn/send/message-outbox.ts"
import { userMessage } from "../turn/send/user-message.ts"
import { useChatStore } from "../use-chat-store.ts"
import { removeAgentSessions } from "./delete-sessions.ts"

const host = fakeHost()
const chat = useChatStore.getState
const loadHistory = vi.fn()
const keys = () => chat().sessions.map(({ key }) => key)
const session = (name: string, fields = {}) => ({ key: `agent:main:${name}`, updatedAt: 1e12, ...fields })

/** Makes the gateway list these sessions, and reloads the list. */
function list(...sessions: object[]) {
  host.responses["gateway.rpc"] = { sessions }
  return chat().loadSessions(true)
}

beforeAll(() => i18next.init({ lng: "en", resources: { en: { common } } }))
beforeEach(() => {
  vi.useFakeTimers({ now: 2e12 })
  resetChatStateForAccountSwitch()
  loadHistory.mockClear()
  sessionHooks.clear()
  sessionHooks.add({ load: loadHistory })
  host.responses["sessions.summaries"] = { success: true, summaries: [] }
  host.responses["sessions.delete"] = { success: true }
  for (const method of ["warn", "error"] as const) vi.spyOn(console, method).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
})

test("the first list opens the latest chat, but never a scheduled task's", async () => {
  await list(session("old", { updatedAt: 1.1e12 }), session("new", { updatedAt: 1.2e12 }), {
    key: "agent:main:cron:job",
    updatedAt: 1.3e12,
  })
  expect(chat()).toMatchObject({ currentSessionKey: "agent:main:new", sessionsListed: true })
  expect(loadHistory).toHaveBeenCalledOnce()
})

test("a failed list request doesn't count as an empty list, and can be repeated immediately", async () => {
  host.responses["gateway.rpc"] = new Error("Gateway not connected")
  await chat().loadSessions()
  expect(chat()).toMatchObject({ sessions: [], sessionsListed: false })
  host.responses["gateway.rpc"] = { sessions: [session("kept")] }
  await chat().loadSessions()
  expect(chat().currentSessionKey).toBe("agent:main:kept")
})

test("a chat with an unanswered message is listed by its text, even if the gateway lacks the chat", async () => {
  const unanswered = ["unheard", "untitled"].map(name => ({
    sessionKey: `agent:main:${name}`,
    text: `An ${name} question`,
    sentAt: 1.3e12,
  }))
  sessionHooks.add({ unanswered: async () => unanswered })
  await list(session("untitled"), session("old", { derivedTitle: "Old" }))
  expect(chat().sessionLabels).toEqual({
    "agent:main:unheard": "An unheard question",
    "agent:main:untitled": "An untitled question",
    "agent:main:old": "Old",
  })
  expect(chat().currentSessionKey).toBe("agent:main:unheard")
  // This chat has no file.
  host.responses["sessions.delete"] = { success: false, error: "Cannot resolve file" }
  expect(await chat().deleteSession("agent:main:unheard")).toEqual({})
  expect(keys()).not.toContain("agent:main:unheard")
})

test("a chat begun before the first list was loaded stays open", async () => {
  chat().newSession()
  const key = chat().currentSessionKey
  await list(session("old"))
  expect(chat().currentSessionKey).toBe(key)
  expect(chat().sessionLabels).toEqual({})
  expect(chat().sessions.find(entry => entry.key === key)).toMatchObject({ createdLocally: true })
})

test("concurrent loads are merged, and repeated ones are throttled", async () => {
  const requestCount = () => host.sent("gateway.rpc").length
  host.responses["gateway.rpc"] = { sessions: [] }
  const before = requestCount()
  await Promise.all([chat().loadSessions(), chat().loadSessions()])
  vi.advanceTimersByTime(1000)
  await chat().loadSessions()
  expect(requestCount() - before).toBe(1)
  vi.advanceTimersByTime(200)
  await chat().loadSessions()
  expect(requestCount() - before).toBe(2)
})

test("a chat that begins while loads are throttled is listed shortly afterwards", async () => {
  await list(session("first"))
  host.responses["gateway.rpc"] = { sessions: [session("first"), session("second")] }
  await chat().loadSessions()
  expect(keys()).toEqual(["agent:main:first"])
  await vi.advanceTimersByTimeAsync(1200)
  expect(keys()).toEqual(["agent:main:first", "agent:main:second"])
})

test("a created chat stays until the gateway has listed it once", async () => {
  await list(session("old"))
  chat().newSession()
  const key = chat().currentSessionKey
  chat().acknowledgeAcpSessionCreated(key, "/work", "[media attached: a.png] Sort my notes")
  await list(session("old"))
  expect(chat().currentSessionKey).toBe(key)
  expect(chat().sessionLabels[key]).toBe("Sort my notes")
  await list(session("old"), { key, updatedAt: 2e12 })
  expect(chat().sessions[1]).toMatchObject({ key, workspacePath: "/work" })
  await list(session("old"))
  expect(keys()).toEqual(["agent:main:old"])
  expect(chat().currentSessionKey).toBe("agent:main:old")
})

test("duplicate keys and sessions with only heartbeat polls are left out", async () => {
  const lastMessagePreview = " [Brantlix heartbeat poll] "
  host.responses["sessions.summaries"] = {
    success: true,
    summaries: [{ sessionKey: "agent:main:polled", heartbeatOnly: true }],
  }
  await list({ key: "main" }, session("main"), session("main"), session("polled", { lastMessagePreview }), {
    key: "stray",
  })
  expect(keys()).toEqual(["agent:main:main", "stray"])
})

test("a reload keeps the objects of unchanged sessions", async () => {
  await list(session("one"), session("two"))
  const [one, two] = chat().sessions
  await list(session("one"), session("two", { status: "Running" }))
  expect(chat().sessions[0]).toBe(one)
  expect(chat().sessions[1]).toEqual({ ...two, status: "running" })
})

test("leaving an unused chat removes it, leaving a used one doesn't", async () => {
  await list(session("old"))
  chat().newSession()
  chat().switchSession("agent:main:old")
  expect(keys()).toEqual(["agent:main:old"])
  chat().newSession()
  const key = chat().currentSessionKey
  chat().acknowledgeAcpSessionCreated(key)
  chat().switchSession("agent:main:old")
  expect(keys()).toEqual(["agent:main:old", key])
})

test("a chat's state is restored when the user returns to it", async () => {
  await list(session("one"), session("two"))
  const messages = Array.from({ length: 200 }, () => ({ role: "user", content: "x" }))
  useChatStore.setState({ messages, sending: true, thinkingLevel: "high" })
  chat().switchSession("agent:main:two")
  expect(chat()).toMatchObject({ messages: [], sending: false, hasMoreHistory: false })
  chat().switchSession("agent:main:one")
  expect(chat()).toMatchObject({ messages, sending: true, hasMoreHistory: true })
  chat().switchSession("agent:main:two")
  syncCachedSessionRunIdle("agent:main:one")
  chat().switchSession("agent:main:one")
  expect(chat().sending).toBe(false)
})

test.each([
  { fields: { hasActiveRun: false }, sending: false },
  { fields: { status: "done", updatedAt: 1.5e12 }, sending: true },
  { fields: { status: "running", updatedAt: 1.9e12 }, sending: true },
])(
  "a list entry ends a pending turn only if it is current and idle: $fields",
  async ({ fields, sending }) => {
    await list(session("one"))
    useChatStore.setState({ sending: true, lastUserMessageAt: 1.8e12 })
    await list(session("one", { updatedAt: 1.9e12, ...fields }))
    expect(chat().sending).toBe(sending)
  },
)

test("a deleted chat doesn't reappear from a list that was requested before", async () => {
  await list(session("one"), session("two"))
  let answer = (_: object) => {}
  host.responses["gateway.rpc"] = new Promise(resolve => {
    answer = resolve
  })
  const loading = chat().loadSessions(true)
  expect(await chat().deleteSession("agent:main:one")).toEqual({})
  expect(chat().currentSessionKey).toBe("agent:main:two")
  answer({ sessions: [session("one"), session("two")] })
  await loading
  expect(keys()).toEqual(["agent:main:two"])
})

test("a chat that the gateway lists during its deletion is removed afterwards", async () => {
  await list(session("one"), session("two"))
  const { promise, resolve } = Promise.withResolvers<object>()
  host.responses["sessions.delete"] = promise
  const deleted = chat().deleteSession("agent:main:one")
  await list(session("one"), session("two"))
  resolve({ success: true })
  await deleted
  expect(keys()).toEqual(["agent:main:two"])
})

test("a chat that couldn't be deleted reappears with the next list, and keeps its unsent messages", async () => {
  await list(session("one"), session("two"))
  const key = "agent:main:two"
  const hooks = { forget: vi.fn() }
  sessionHooks.add(hooks)
  putIntoOutbox({ sessionKey: key, message: userMessage(key, "Hello", []), typed: "Hello", attachments: [] })
  host.responses["sessions.delete"] = { success: false, error: "busy" }
  expect(await chat().deleteSession(key)).toEqual({ error: "busy" })
  expect(keys()).toEqual(["agent:main:one"])
  await list(session("one"), session("two"))
  expect(keys()).toEqual(["agent:main:one", key])
  expect(outboxMessagesOf(key)).toMatchObject([{ typed: "Hello" }])
  expect(hooks.forget).not.toHaveBeenCalled()

  host.responses["sessions.delete"] = { success: true }
  await chat().deleteSession(key)
  expect(outboxMessagesOf(key)).toEqual([])
  expect(hooks.forget).toHaveBeenCalledWith([key])
})

test.each(["one", "new"])("deleting the used chat %s reports the host's error", async name => {
  await list(session("one"), session("two"))
  const key = `agent:main:${name}`
  chat().acknowledgeAcpSessionCreated(key)
  host.responses["sessions.delete"] = { success: false, error: "busy" }
  expect(await chat().deleteSession(key)).toEqual({ error: "busy" })
})

test("deleting several chats removes only those that the host has deleted or never had", async () => {
  await list(session("one"), session("two"))
  chat().newSession()
  const unsent = chat().currentSessionKey
  host.responses["sessions.delete"] = new Error("locked")
  const response = await chat().deleteSessions([unsent, "agent:main:one", unsent, ""])
  expect(response).toEqual({ deletedKeys: [unsent], failedKeys: ["agent:main:one"] })
  expect(chat()).toMatchObject({ currentSessionKey: "agent:main:one" })
  expect(keys()).toEqual(["agent:main:one", "agent:main:two"])
})

test("deleting the last chat opens an empty one with a new key", async () => {
  await list(session("main"))
  await chat().deleteSession("agent:main:main")
  const { currentSessionKey: key, sessions } = chat()
  expect(sessions).toEqual([{ key, displayName: common.sidebar.newChat, createdLocally: true }])
  expect(key).not.toBe("agent:main:main")
})

test("titles come from the gateway's list, or else from the first message", async () => {
  const own = "{Draft} Sender: all that the northern region has ordered"
  host.responses["sessions.summaries"] = {
    success: true,
    summaries: [{ sessionKey: "agent:main:auto", firstUserText: "Plan a week", lastTimestamp: 1e12 }],
  }
  await list(
    session("labelled", { label: own, derivedTitle: "Theirs" }),
    session("derived", {
      derivedTitle: "[TESSRO_INTERNAL_SKILL_ROUTING]x[/TESSRO_INTERNAL_SKILL_ROUTING]\nHello",
    }),
    session("described", { derivedTitle: "A cat? [系统已使用 doubao-seed 理解用户本轮" }),
    session("typed", { derivedTitle: "Where is the Tessro local knowledge base?" }),
    session("auto", { derivedTitle: "1a2b3c4d (2026-01-31)", sessionId: "1A2B3C4D-rest" }),
  )
  await vi.runAllTimersAsync()
  expect(chat().sessionLabels).toEqual({
    "agent:main:labelled": own,
    "agent:main:derived": "Hello",
    "agent:main:described": "A cat?",
    "agent:main:typed": "Where is the Tessro local knowledge base?",
    "agent:main:auto": "Plan a week",
  })
})

test("loading titles is retried while the gateway starts", async () => {
  host.responses["sessions.summaries"] = new Error("Sessions are unavailable during gateway startup")
  await list(session("early"))
  const summaries = [{ sessionKey: "agent:main:early", firstUserText: "Later", lastTimestamp: null }]
  host.responses["sessions.summaries"] = { success: true, summaries }
  await vi.advanceTimersByTimeAsync(2000)
  expect(chat().sessionLabels).toEqual({ "agent:main:early": "Later" })
})

test("renaming a chat requires a title, and fails if the host rejects it", async () => {
  await list(session("one", { label: "Old" }))
  await expect(chat().renameSession("agent:main:one", " ")).rejects.toThrow("Session label cannot be empty")
  host.responses["sessions.rename"] = { success: false }
  await expect(chat().renameSession("agent:main:one", "New")).rejects.toThrow("Failed to rename session")
  host.responses["sessions.rename"] = { success: true }
  await chat().renameSession("agent:main:one", " New ")
  expect(chat().sessionLabels).toEqual({ "agent:main:one": "New" })
})

test("a messaging account has a chat with its agent, which is removed with the account if unused", () => {
  const account = { channelType: "Telegram", accountId: " Bot-1234567 " }
  const channelName = "Telegram"
  chat().upsertChannelSession({ ...account, agentId: "Sales", channelName })
  chat().upsertChannelSession({ ...account, agentId: "used", channelName })
  chat().upsertChannelSession({ ...account, agentId: "main", accountId: "default", channelName })
  chat().acknowledgeAcpSessionCreated("agent:used:channel-telegram-bot-1234567")
  expect(chat().sessions).toMatchObject([
    { key: "agent:sales:channel-telegram-bot-1234567", label: "Telegram234567" },
    { key: "agent:used:channel-telegram-bot-1234567" },
    { key: "agent:main:channel-telegram-default", label: "Telegram" },
  ])
  chat().removeChannelSession(account)
  expect(keys()).toEqual(["agent:used:channel-telegram-bot-1234567", "agent:main:channel-telegram-default"])
})

test("after an account switch, a list that was requested before is ignored", async () => {
  host.responses["gateway.rpc"] = { sessions: [session("foreign")] }
  const loading = chat().loadSessions(true)
  resetChatStateForAccountSwitch()
  await loading
  expect(chat()).toMatchObject({ sessions: [], sessionsListed: false, currentSessionKey: "agent:main:main" })
})

test("a new chat that is in use elsewhere isn't removed as unused", async () => {
  await list(session("old"))
  chat().newSession()
  const key = chat().currentSessionKey
  const hooks = { isInUse: (requestCount: string) => requestCount === key, forget: vi.fn() }
  sessionHooks.add(hooks)
  chat().switchSession("agent:main:old")
  expect(keys()).toContain(key)
  await chat().deleteSession(key)
  expect(hooks.forget).toHaveBeenCalledWith([key])
})

test("the chats of a deleted agent are removed, and the next chat is another agent's", async () => {
  await list({ key: "agent:sales:main", updatedAt: 1e12 })
  removeAgentSessions("Sales")
  expect(keys()).toEqual([expect.stringMatching(/^agent:main:session-/)])
})
