import { afterEach, beforeEach, expect, test } from "vitest"
import type { RunRecord } from "../../chat-state/types.ts"
import { promptUpdate, replyUpdate, startTestPage, type TestPage } from "./testing/test-kit.ts"

const a = "agent:main:a"
let page: TestPage
let runEnds: (run: Partial<RunRecord>) => void

beforeEach(async () => {
  page = await startTestPage()
  const { useChatStore } = await import("../../chat-state/use-chat-store.ts")
  useChatStore.setState({ currentSessionKey: a })
  let count = 0
  runEnds = run => {
    const runId = `run-${++count}`
    const record = { runId, sessionKey: a, status: "completed", endedAt: 1, events: [], ...run }
    useChatStore.setState(({ runtimeRuns }) => ({ runtimeRuns: { ...runtimeRuns, [runId]: record } }))
  }
})
afterEach(() => page.host.remove())

test("a messenger's run reloads the open chat, which stays visible meanwhile", async () => {
  await page.open(a, 1, [replyUpdate(a, 1, "old")])
  runEnds({ origin: "acp" })
  runEnds({ origin: "task", sessionKey: "agent:main:other" })
  expect(page.host.waiting()).toEqual([])
  runEnds({ origin: "channel" })
  const call = await page.host.call("chat", "loadAcpSession")
  expect(page.shown()).toEqual(["old"])
  await call.respond({
    success: true,
    generation: 2,
    sessionUpdates: [replyUpdate(a, 2, "old"), promptUpdate(a, 2, "new")],
  })
  expect(page.shown()).toEqual(["old", "> new"])
  expect(page.host.waiting()).toEqual([])
})

test("the reload after an external change waits for the pending prompt and doesn't lose the next one", async () => {
  await page.open(a, 1)
  const { call: first } = await page.send(a, "first")
  runEnds({ origin: "chat" })
  await page.host.settled()
  expect(page.host.waiting()).toEqual([])
  await first.respond({ success: true, generation: 1 })
  const load = await page.host.call("chat", "loadAcpSession")
  page.session().sendPrompt({ sessionKey: a, cwd: "/w", message: "second", messageId: "second" })
  await load.fail("no gateway")
  expect(page.shown()).toContain("> first")
  expect((await page.host.call("chat", "sendAcpPrompt")).payload).toMatchObject({ message: "second" })
  expect(page.session().error).toBeNull()
})
