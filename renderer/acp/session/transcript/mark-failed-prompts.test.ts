import { afterEach, beforeEach, expect, test } from "vitest"
import { placeOf, promptUpdate, replyUpdate, startTestPage, type TestPage } from "../testing/test-kit.ts"

const a = "agent:main:a"
let page: TestPage

beforeEach(async () => {
  page = await startTestPage()
})
afterEach(() => page.host.remove())

const reply = (fields: object) => ({ role: "assistant", content: [], ...fields })

test.each([
  ["interrupted by a crash", reply({ stopReason: "aborted" }), "chat:acp.runCancelled"],
  ["rejected by the model", reply({ stopReason: "error", errorMessage: "no credit" }), "no credit"],
  ["stopped by the user", reply({ stopReason: "aborted", stoppedBy: "user" }), undefined],
  ["complete", reply({ stopReason: "stop" }), undefined],
  ["not there yet, perhaps written by another program", undefined, undefined],
])("only prompts with an interrupted or rejected reply can be retried: %s", async (_name, last, error) => {
  const question = { id: "one", role: "user", content: "one" }
  page.host.always("sessions", "history", () => ({
    success: true,
    messages: last ? [question, reply({ stopReason: "toolUse" }), last] : [question],
  }))
  await page.open(a, 1, [promptUpdate(a, 1, "one"), replyUpdate(a, 1, "Half an")])
  await page.host.settled()
  const { promptDeliveries } = page.session()
  expect(promptDeliveries).toEqual(error ? { one: { status: "failed", error } } : {})
  if (!error) return
  page.session().retryPrompt("one")
  const again = await page.host.call("chat", "sendAcpPrompt")
  expect(again.payload).toMatchObject({ sessionKey: a, cwd: "/w", message: "one", messageId: "one" })
  expect(page.shown()).toEqual(["> one", "Half an"])
})

test("an unanswered prompt can be retried after each page reload, until it has a reply", async () => {
  const question = { id: "one", role: "user", content: "one" }
  const reopen = async (...messages: object[]) => {
    page = await startTestPage(page.storage)
    page.host.always("sessions", "history", () => ({ success: true, messages }))
    page.session().loadSession(placeOf(a))
    const load = await page.host.call("chat", "loadAcpSession")
    await load.respond({ success: true, generation: 1, sessionUpdates: [promptUpdate(a, 1, "one")] })
  }
  await page.open(a, 1)
  await page.send(a, "one")
  for (let later = 1; later <= 2; later++) {
    await reopen(question)
    await expect.poll(() => page.shown()).toEqual(["> one (failed)"])
  }
  await reopen(question, reply({ stopReason: "stop" }))
  await expect.poll(() => page.storage.get("kept-prompts")).toEqual([])
  expect(page.shown()).toEqual(["> one"])
})
