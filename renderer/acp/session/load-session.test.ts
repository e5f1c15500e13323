import { afterEach, beforeEach, expect, test } from "vitest"
import {
  permissionRequest,
  placeOf,
  promptUpdate,
  replyUpdate,
  runReport,
  startTestPage,
  type TestPage,
} from "./testing/test-kit.ts"

const a = "agent:main:a"
const b = "agent:main:b"
let page: TestPage

beforeEach(async () => {
  page = await startTestPage()
})
afterEach(() => page.host.remove())

test("a stale load changes nothing after another chat was opened", async () => {
  const first = page.session().loadSession(placeOf(a))
  const slow = await page.host.call("chat", "loadAcpSession")
  expect(await page.open(b, 2, [replyUpdate(b, 2, "B")])).toBe(true)
  await slow.respond({ success: true, generation: 1, sessionUpdates: [replyUpdate(a, 1, "A")] })
  expect(await first).toBe(false)
  expect(page.shown()).toEqual(["B"])
  expect(page.session()).toMatchObject({ activeSessionKey: b, generation: 2, loading: false })
})

test("updates that arrive during a load are added after the history, outdated ones are dropped", async () => {
  const loaded = page.session().loadSession(placeOf(a))
  const call = await page.host.call("chat", "loadAcpSession")
  page.host.send("chat:acp-session-update", replyUpdate(a, 2, "new", "2"))
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "out of date", "0"))
  await call.respond({ success: true, generation: 2, sessionUpdates: [replyUpdate(a, 2, "old", "1")] })
  expect(await loaded).toBe(true)
  expect(page.shown()).toEqual(["old", "new"])
})

test("a failed load leaves no active session and reports an error", async () => {
  const loaded = page.session().loadSession(placeOf(a))
  await (await page.host.call("chat", "loadAcpSession")).fail("")
  expect(await loaded).toBe(false)
  expect(page.session()).toMatchObject({ activeSessionKey: null, error: expect.stringContaining("failed") })
})

test("a prompt written while its chat is being created is sent, even if another chat is opened", async () => {
  page.session().loadSession({ ...placeOf(a), createIfMissing: true })
  const created = await page.host.call("chat", "loadAcpSession")
  const isAccepted = page.session().sendPrompt({ sessionKey: a, cwd: "/w", message: "one", messageId: "one" })
  expect(page.shown()).toEqual(["> one (queued)"])
  page.session().loadSession(placeOf(b))
  await page.host.settled()
  // The host accepts prompts only for the session that it has open.
  expect(page.host.waiting()).toEqual([])
  await created.respond({ success: true, generation: 1 })
  expect(page.host.waiting()).toEqual(["chat.sendAcpPrompt", "chat.loadAcpSession"])
  const sent = await page.host.call("chat", "sendAcpPrompt")
  expect(sent.payload).toMatchObject({ sessionKey: a, messageId: "one" })
  await (await page.host.call("chat", "loadAcpSession")).respond({ success: true, generation: 2 })
  expect(page.shown()).toEqual([])

  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "answer"))
  await page.comeBack(a, 1)
  expect(page.shown()).toEqual(["> one", "answer"])
  await sent.respond({ success: true, generation: 1 })
  expect(await isAccepted).toBe(true)
})

test("a prompt written while a scheduled task's chat loads is sent, even if another chat is opened", async () => {
  const task = "agent:main:cron:daily"
  page.session().loadSession(placeOf(task))
  await (await page.host.call("chat", "loadAcpSession")).respond({ success: true, generation: 1 })
  page.session().sendPrompt({ sessionKey: task, cwd: "/w", message: "one", messageId: "one" })
  const history = await page.host.call("cron", "sessionHistory")
  page.session().loadSession(placeOf(b))
  await history.respond({ messages: [{ id: "log", role: "assistant", content: "Done", timestamp: 1 }] })
  // The host accepts prompts only for the session that it has open.
  expect(page.host.waiting()).toEqual(["chat.sendAcpPrompt", "chat.loadAcpSession"])
  await (await page.host.call("chat", "loadAcpSession")).respond({ success: true, generation: 2 })
  page.host.always("cron", "sessionHistory", () => ({ messages: [] }))
  await page.comeBack(task, 1)
  expect(page.shown()).toEqual(["Done", "> one"])
})

test("the first prompts of several chats created in a row are all sent", async () => {
  const begin = (sessionKey: string) => {
    page.session().prepareLocalSession(placeOf(sessionKey))
    page.session().loadSession({ ...placeOf(sessionKey), createIfMissing: true })
    page.session().sendPrompt({ sessionKey, cwd: "/w", message: sessionKey, messageId: sessionKey })
  }
  const chats = [a, b, "agent:main:c"]
  chats.forEach(begin)
  for (const sessionKey of chats) {
    await page.host.settled()
    expect(page.host.waiting()).toEqual(["chat.loadAcpSession"])
    const created = await page.host.call("chat", "loadAcpSession")
    expect(created.payload).toMatchObject({ sessionKey })
    await created.respond({ success: true, generation: chats.indexOf(sessionKey) + 1 })
    const { payload } = await page.host.call("chat", "sendAcpPrompt")
    expect(payload).toMatchObject({ sessionKey, messageId: sessionKey })
  }
})

test("a prompt is rejected if its chat can't be created", async () => {
  page.session().loadSession({ ...placeOf(a), createIfMissing: true })
  const isAccepted = page.session().sendPrompt({ sessionKey: a, cwd: "/w", message: "one" })
  await (await page.host.call("chat", "loadAcpSession")).fail("no gateway")
  expect(await isAccepted).toBe(false)
  expect(page.session()).toMatchObject({ activeSessionKey: null, error: "no gateway" })
  expect(page.shown()).toEqual([])
})

test("a reply continues while another chat is shown", async () => {
  await page.open(a, 1)
  const { call, isAccepted } = await page.send(a, "question")
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "Hel"))
  await page.open(b, 2, [replyUpdate(b, 2, "B")])
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "lo"))
  page.host.send("chat:acp-permission-request", permissionRequest(a, 1, "Delete"))
  page.host.frame()
  expect(page.shown()).toEqual(["B"])

  await page.comeBack(a, 1)
  expect(page.shown()).toEqual(["> question", "Hello", "Delete? pending"])
  expect(page.session().sending).toBe(true)
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "!"))
  await call.respond({ success: true, generation: 1 })
  expect(await isAccepted).toBe(true)
  expect(page.shown()).toEqual(["> question", "Hello", "Delete? cancelled", "!"])
  expect(page.session()).toMatchObject({
    sending: false,
    turnTimingsByUserMessageId: { question: { status: "complete" } },
  })
})

test("a reply that ends while its chat is being reopened is shown in full", async () => {
  await page.open(a, 1)
  const { call } = await page.send(a, "question")
  await page.open(b, 2)
  page.session().loadSession(placeOf(a))
  const load = await page.host.call("chat", "loadAcpSession")
  const isTold = load.respond({ success: true, generation: 1, resumedActivePrompt: true })
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "answer"))
  await Promise.all([isTold, call.respond({ success: true, generation: 1 })])
  const again = await page.host.call("chat", "loadAcpSession")
  const sessionUpdates = [promptUpdate(a, 3, "question"), replyUpdate(a, 3, "answer")]
  await again.respond({ success: true, generation: 3, sessionUpdates })
  expect(page.shown()).toEqual(["> question", "answer"])
  expect(page.session().sending).toBe(false)
})

test("leaving a chat again while it loads loses no part of its reply", async () => {
  await page.open(a, 1)
  await page.send(a, "question")
  await page.open(b, 2)
  page.session().loadSession(placeOf(a))
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "early "))
  page.host.frame()
  await page.host.call("chat", "loadAcpSession")
  await page.open(b, 3)
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "late"))
  await page.comeBack(a, 1)
  expect(page.shown()).toEqual(["> question", "early late"])
  expect(page.session().sending).toBe(true)
})

test("a reply that ended while another chat was shown is loaded in full", async () => {
  await page.open(a, 1)
  const { call } = await page.send(a, "question")
  await page.open(b, 2)
  page.host.send("chat:acp-run-recovery", runReport(a, 1, "question", "terminal"))
  await call.respond({ success: true, generation: 1 })
  await page.open(a, 3, [replyUpdate(a, 3, "all of it")])
  expect(page.shown()).toEqual(["all of it"])
  expect(page.session()).toMatchObject({ sending: false, generation: 3 })
})

test("a reloaded page resumes the running reply, and sends the next prompt after it", async () => {
  page.session().loadSession(placeOf(a))
  await (await page.host.call("chat", "loadAcpSession")).respond({
    success: true,
    generation: 4,
    resumedActivePrompt: true,
  })
  const again = await page.host.call("chat", "loadAcpSession")
  expect(again.payload).toMatchObject({ sessionKey: a, replay: true })
  page.host.send("chat:acp-session-update", replyUpdate(a, 4, "so far"))
  await again.respond({
    success: true,
    generation: 4,
    resumedActivePrompt: true,
    sessionUpdates: [replyUpdate(a, 4, "so far")],
  })
  page.host.send("chat:acp-session-update", replyUpdate(a, 4, ", and on"))
  page.host.frame()
  expect(page.shown()).toEqual(["so far, and on"])
  expect(page.session().sending).toBe(true)

  page.session().sendPrompt({ sessionKey: a, cwd: "/w", message: "next", messageId: "next" })
  page.host.send("chat:acp-run-recovery", runReport(a, 4, "unknown", "terminal"))
  page.host.frame()
  await (await page.host.call("chat", "loadAcpSession")).respond({
    success: true,
    generation: 5,
    sessionUpdates: [replyUpdate(a, 5, "all of it")],
  })
  expect(page.shown()).toEqual(["all of it", "> next"])
  expect((await page.host.call("chat", "sendAcpPrompt")).payload).toMatchObject({ message: "next" })
})

test("failing to resume a reply leaves no active session, so that the chat can be loaded again", async () => {
  const loaded = page.session().loadSession(placeOf(a))
  const resumed = { success: true, generation: 4, resumedActivePrompt: true } as const
  await (await page.host.call("chat", "loadAcpSession")).respond(resumed)
  await (await page.host.call("chat", "loadAcpSession")).fail("busy")
  expect(await loaded).toBe(false)
  expect(page.session()).toMatchObject({ activeSessionKey: null, error: "busy" })
})

test("the end of a resumed reply is noticed without an event, even after a visit to another chat", async () => {
  const resumed = { success: true, generation: 4, resumedActivePrompt: true } as const
  page.session().loadSession(placeOf(a))
  await (await page.host.call("chat", "loadAcpSession")).respond(resumed)
  const again = await page.host.call("chat", "loadAcpSession")
  await again.respond({ ...resumed, sessionUpdates: [replyUpdate(a, 4, "so far")] })
  await page.open(b, 5)
  await page.comeBack(a, 4)
  await expect.poll(() => page.host.waiting()).toEqual(["chat.loadAcpSession"])
  const afresh = await page.host.call("chat", "loadAcpSession")
  await afresh.respond({ success: true, generation: 6, sessionUpdates: [replyUpdate(a, 6, "all of it")] })
  expect(page.shown()).toEqual(["all of it"])
  expect(page.session().sending).toBe(false)
})

test("a reopened chat whose run is blocked still shows what is added to the reply", async () => {
  await page.open(a, 1)
  const { call } = await page.send(a, "question")
  page.host.send("chat:acp-run-recovery", runReport(a, 1, "question", "blocked", "recovery_unsafe"))
  await call.respond({ success: true, generation: 1 })
  expect(page.session()).toMatchObject({ sending: false, recovery: { state: "blocked" } })
  await page.open(b, 2)
  await page.open(a, 3, [promptUpdate(a, 3, "question"), replyUpdate(a, 3, "history")])
  expect(page.session()).toMatchObject({ generation: 3, recovery: { state: "blocked", generation: 1 } })
  page.host.send("chat:acp-session-update", replyUpdate(a, 3, " and more"))
  page.host.send("chat:acp-run-recovery", runReport(a, 1, "question", "terminal"))
  page.host.frame()
  expect(page.shown()).toEqual(["> question", "history and more"])
  expect(page.session().recovery).toBeNull()
})
