import { afterEach, beforeEach, describe, expect, test } from "vitest"
import {
  permissionRequest,
  replyUpdate,
  runReport,
  startTestPage,
  type TestPage,
} from "./testing/test-kit.ts"

const a = "agent:main:a"
const b = "agent:main:b"
const done = { success: true, generation: 1 } as const
let page: TestPage

beforeEach(async () => {
  page = await startTestPage()
  await page.open(a, 1)
})
afterEach(() => page.host.remove())

const report = (...args: Parameters<typeof runReport>) => {
  page.host.send("chat:acp-run-recovery", runReport(...args))
  page.host.frame()
}

describe("a run whose connection was lost", () => {
  test("isn't set back to recovering by an outdated response to its prompt", async () => {
    const { call, isAccepted } = await page.send(a, "one")
    report(a, 1, "one", "recovering", "ECONNRESET")
    expect(page.session()).toMatchObject({ recovering: true, sending: true })
    report(a, 1, "one", "running")
    const recovery = runReport(a, 1, "one", "recovering", "ECONNRESET")
    await call.respond({ success: true, recovering: true, recovery })
    expect(await isAccepted).toBe(true)
    expect(page.session()).toMatchObject({ recovering: false, sending: true })
    report(a, 1, "one", "terminal", "end_turn")
    expect(page.session()).toMatchObject({
      sending: false,
      recovery: null,
      error: null,
      promptDeliveries: {},
    })
  })

  test("stays blocked, even if it is reported as running afterwards", async () => {
    await page.send(a, "one")
    report(a, 1, "one", "blocked")
    report(a, 1, "one", "running")
    expect(page.session()).toMatchObject({ sending: false, recovery: { state: "blocked" } })
  })

  test("continues when the user confirms it", async () => {
    const { call } = await page.send(a, "one")
    await call.respond({ success: true, recovering: true, recovery: runReport(a, 1, "one", "recovering") })
    page.host.send("chat:acp-session-update", replyUpdate(a, 1, "I run"))
    report(a, 1, "one", "blocked", "recovery_unsafe")
    await page.host.settled()
    expect(page.host.waiting()).toEqual([])
    page.session().continueRun()
    const again = await page.host.call("chat", "sendAcpPrompt")
    expect(again.payload).toMatchObject({ message: "one", messageId: "one" })
    expect(page.session()).toMatchObject({ sending: true, recovery: null })
    page.host.send("chat:acp-session-update", replyUpdate(a, 1, " it."))
    await again.respond(done)
    expect(page.shown()).toEqual(["> one", "I run it."])
  })

  test("lets the next prompt be sent when it is blocked", async () => {
    const { call } = await page.send(a, "one")
    page.session().sendPrompt({ sessionKey: a, cwd: "/w", message: "two", messageId: "two" })
    await call.respond({ success: true, recovering: true, recovery: runReport(a, 1, "one", "recovering") })
    expect(page.host.waiting()).toEqual([])
    report(a, 1, "one", "blocked")
    expect((await page.host.call("chat", "sendAcpPrompt")).payload).toMatchObject({ messageId: "two" })
  })

  test("recovers while another chat is shown", async () => {
    const { call } = await page.send(a, "one")
    await page.open(b, 2)
    const recovery = runReport(a, 1, "one", "recovering")
    await call.respond({ success: true, recovering: true, recovery })
    await page.comeBack(a, 1)
    expect(page.session()).toMatchObject({ sending: true, recovering: true })
    report(a, 1, "one", "terminal")
    expect(page.session()).toMatchObject({ sending: false, recovering: false })
  })

  const question = { id: "one", role: "user" }
  test.each([
    ["the gateway doesn't know its prompt", "recovery_not_found", []],
    ["its prompt has no reply yet", "recovery_not_found", [question]],
    [
      "the connection was lost again",
      "recovery_failed: ACP connection closed",
      [question, { role: "assistant" }],
    ],
  ])("is retried if %s", async (_name, reason, messages) => {
    const { call } = await page.send(a, "one")
    await call.respond({ success: true, recovering: true, recovery: runReport(a, 1, "one", "recovering") })
    page.host.always("sessions", "history", () => ({ success: true, messages }))
    report(a, 1, "one", "blocked", reason)
    const again = await page.host.call("chat", "sendAcpPrompt")
    expect(again.payload).toMatchObject({ messageId: "one", message: "one" })
    expect(again.payload.promptAttemptId).not.toBe(call.payload.promptAttemptId)
    expect(page.shown()).toEqual(["> one"])
  })

  test("isn't retried if the transcript has the whole reply", async () => {
    const { call } = await page.send(a, "one")
    await call.respond({ success: true, recovering: true, recovery: runReport(a, 1, "one", "recovering") })
    const messages = [question, { role: "assistant", stopReason: "stop" }]
    page.host.always("sessions", "history", () => ({ success: true, messages }))
    report(a, 1, "one", "blocked", "recovery_not_found")
    await page.host.settled()
    expect(page.host.waiting()).toEqual([])
    expect(page.session()).toMatchObject({ sending: false, recovery: null, promptDeliveries: {} })
  })

  test("is retried at most three times", async () => {
    let { call } = await page.send(a, "one")
    const loseRun = async () => {
      await call.respond({ success: true, recovering: true, recovery: runReport(a, 1, "one", "recovering") })
      report(a, 1, "one", "blocked", "recovery_not_found")
    }
    for (let attempt = 0; attempt < 3; attempt++) {
      await loseRun()
      call = await page.host.call("chat", "sendAcpPrompt")
    }
    await loseRun()
    expect(page.session()).toMatchObject({ sending: false, recovery: { state: "blocked" } })
  })

  test("can be stopped without another error if its process has ended", async () => {
    const { call } = await page.send(a, "one")
    const recovery = runReport(a, 1, "one", "recovering")
    await call.respond({ success: true, recovering: true, recovery })
    const stopped = page.session().cancel()
    const stop = await page.host.call("chat", "cancelAcpSession")
    page.host.send("chat:acp-run-recovery", runReport(a, 1, "one", "terminal", "cancelled"))
    await stop.respond({ success: false, error: "ACP session is not loaded" })
    await stopped
    expect(page.session()).toMatchObject({ cancelling: false, sending: false, error: null })
    expect(page.shown()).toEqual(["> one (failed)"])
  })
})

describe("a permission question", () => {
  const ask = (requestId: string) => {
    page.host.send("chat:acp-permission-request", permissionRequest(a, 1, requestId))
    page.host.frame()
  }

  test("is answered once, even if it is clicked twice", async () => {
    await page.send(a, "one")
    ask("Delete")
    page.session().respondPermission("Delete", "yes")
    page.session().respondPermission("Delete", "yes")
    const response = await page.host.call("chat", "respondAcpPermission")
    expect(page.host.waiting()).toEqual([])
    expect(page.session().timeline.itemsById.get("permission:Delete")).toMatchObject({ answering: true })
    expect(response.payload.outcome).toEqual({ outcome: "selected", optionId: "yes" })
    await response.respond(done)
    expect(page.shown()).toEqual(["> one", "Delete? selected"])
  })

  test("stays open if sending the answer fails", async () => {
    await page.send(a, "one")
    ask("Delete")
    page.session().respondPermission("Delete", "__cancelled__")
    const response = await page.host.call("chat", "respondAcpPermission")
    expect(response.payload.outcome).toEqual({ outcome: "cancelled" })
    await response.fail("busy")
    expect(page.session()).toMatchObject({ error: "busy" })
    expect(page.session().timeline.itemsById.get("permission:Delete")).toMatchObject({ answering: false })
    expect(page.shown()).toEqual(["> one", "Delete? pending"])
  })

  test("replaces the cancelled one if it is asked again after a crash", async () => {
    await page.send(a, "one")
    ask("Delete")
    report(a, 1, "one", "recovering", "ACP connection closed")
    expect(page.shown()).toEqual(["> one", "Delete? cancelled"])
    ask("Delete again")
    expect(page.shown()).toEqual(["> one", "Delete again? pending"])
  })

  test("is cancelled when its run ends", async () => {
    const { call } = await page.send(a, "one")
    ask("Delete")
    page.host.send("chat:acp-session-update", replyUpdate(a, 1, "last words"))
    await call.respond(done)
    expect(page.shown()).toEqual(["> one", "Delete? cancelled", "last words"])
  })
})
