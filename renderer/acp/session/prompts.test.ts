import { afterEach, beforeEach, describe, expect, test } from "vitest"
import type { AcpPromptResult } from "../../../common/host/chat.ts"
import {
  placeOf,
  promptUpdate,
  replyUpdate,
  runReport,
  startTestPage,
  type TestPage,
} from "./testing/test-kit.ts"

const a = "agent:main:a"
const b = "agent:main:b"
const done = { success: true, generation: 1 } as const
const lost = { success: false, error: "ACP session is not loaded" } as const
let page: TestPage

beforeEach(async () => {
  page = await startTestPage()
  await page.open(a, 1)
})
afterEach(() => page.host.remove())

const queue = (message: string) =>
  page.session().sendPrompt({ sessionKey: a, cwd: "/w", message, messageId: message })

describe("a prompt written during a reply", () => {
  test("stays below the reply and is sent when the reply has ended", async () => {
    const { call } = await page.send(a, "one")
    expect(await queue("two")).toBe(true)
    expect(await queue("three")).toBe(false)
    expect(page.session().error).toBe("chat:acp.queueFull")
    page.host.send("chat:acp-session-update", replyUpdate(a, 1, "answer"))
    page.host.frame()
    expect(page.shown()).toEqual(["> one", "answer", "> two (queued)"])

    await call.respond(done)
    const next = await page.host.call("chat", "sendAcpPrompt")
    expect(next.payload).toMatchObject({ messageId: "two" })
    page.host.send("chat:acp-session-update", replyUpdate(a, 1, "second answer", "2"))
    await next.respond(done)
    expect(page.shown()).toEqual(["> one", "answer", "> two", "second answer"])
  })

  test("is also sent if the reply ends while it is being cancelled", async () => {
    const { call } = await page.send(a, "one")
    await queue("two")
    const stopped = page.session().cancel()
    const stop = await page.host.call("chat", "cancelAcpSession")
    await call.respond(done)
    expect(page.host.waiting()).toEqual([])
    await stop.respond(done)
    await stopped
    expect((await page.host.call("chat", "sendAcpPrompt")).payload).toMatchObject({ messageId: "two" })
  })

  test("can be retried on return to its chat, even while a later prompt is running", async () => {
    const { call } = await page.send(a, "one")
    await queue("two")
    await page.open(b, 2)
    await call.respond(done)
    await page.open(a, 3, [replyUpdate(a, 3, "all")])
    await page.send(a, "three")
    await page.open(b, 4)
    await page.comeBack(a, 3)
    expect(page.shown()).toEqual(["all", "> two (failed)", "> three"])
  })

  test("is reported once if its chat is left before it was sent, but not if the chat is being deleted", async () => {
    const notices = async () => (await import("sonner")).toast.getToasts().map(toast => toast.id)
    const { call } = await page.send(a, "one")
    await queue("two")
    await page.open(b, 2)
    expect(await notices()).toEqual([])
    const other = await page.send(b, "three")
    await page.session().sendPrompt({ sessionKey: b, cwd: "/w", message: "four", messageId: "four" })
    await call.respond(done)
    expect(await notices()).toEqual(["two"])
    await page.open(a, 3, [replyUpdate(a, 3, "all")])
    expect(await notices()).toEqual([])

    const { deletingSessions } = await import("../../chat-state/sessions/session-tracking.ts")
    deletingSessions.add(b)
    await other.call.respond(done)
    expect(await notices()).toEqual([])
  })

  test("can be retried after its chat was reloaded several times", async () => {
    const { call } = await page.send(a, "one")
    await queue("two")
    await page.open(b, 2)
    await call.respond(done)
    await page.open(a, 3, [replyUpdate(a, 3, "all")])
    expect(page.shown()).toEqual(["all", "> two (failed)"])
    await page.open(b, 4)
    await page.open(a, 5, [replyUpdate(a, 5, "all")])
    expect(page.shown()).toEqual(["all", "> two (failed)"])
    expect(page.host.waiting()).toEqual([])
    page.session().retryPrompt("two")
    expect((await page.host.call("chat", "sendAcpPrompt")).payload).toMatchObject({ messageId: "two" })
    expect(page.shown()).toEqual(["all", "> two"])
  })

  test("can be dismissed for good if it has failed", async () => {
    const { call } = await page.send(a, "one")
    await queue("two")
    await page.open(b, 2)
    await call.respond(done)
    await page.open(a, 3, [replyUpdate(a, 3, "all")])
    page.session().dismissPrompt("two")
    expect(page.shown()).toEqual(["all"])
    page = await startTestPage(page.storage)
    // If the model was unreachable, the transcript has the prompt.
    await page.open(a, 4, [replyUpdate(a, 4, "all"), promptUpdate(a, 4, "two")])
    expect(page.shown()).toEqual(["all"])
  })

  test("is shown as failed after the page was reloaded", async () => {
    await page.send(a, "one")
    await queue("two")
    page = await startTestPage(page.storage)
    await page.open(a, 2, [promptUpdate(a, 2, "one"), replyUpdate(a, 2, "answer")])
    expect(page.shown()).toEqual(["> one", "answer", "> two (failed)"])
  })

  test("isn't lost if sending it fails while another chat is shown", async () => {
    const { call } = await page.send(a, "one")
    await queue("two")
    await call.respond(done)
    const next = await page.host.call("chat", "sendAcpPrompt")
    await page.open(b, 2)
    await next.respond({ success: false, error: "unreachable" })
    await page.open(a, 3)
    expect(page.shown()).toEqual(["> two (failed)"])
  })
})

test("a rejected prompt is removed from the transcript and can't be retried", async () => {
  const { call, isAccepted } = await page.send(a, "one")
  await call.respond({ success: false, error: "no model" })
  expect(await isAccepted).toBe(false)
  expect(page.shown()).toEqual([])
  expect(page.session()).toMatchObject({ error: "no model", sending: false, turnTimingsByUserMessageId: {} })
  expect(await page.session().retryPrompt("one")).toBe(false)
})

test("a rejected prompt doesn't reappear beside its corrected version, unless it has a reply", async () => {
  const { call } = await page.send(a, "to Miler")
  await call.respond({ success: false, error: "no model" })
  const corrected = await page.send(a, "to Miller")
  await corrected.call.respond(done)
  const transcript = (generation: number) => [
    promptUpdate(a, generation, "to Miler"),
    promptUpdate(a, generation, "to Miller"),
    replyUpdate(a, generation, "Done"),
  ]
  await page.open(a, 2, transcript(2))
  expect(page.shown()).toEqual(["> to Miller", "Done"])
  page = await startTestPage(page.storage)
  await page.open(a, 3, transcript(3))
  expect(page.shown()).toEqual(["> to Miller", "Done"])
  // The gateway has answered the rejected prompt after all.
  await page.open(a, 4, [
    promptUpdate(a, 4, "to Miler"),
    replyUpdate(a, 4, "Sent", "0"),
    ...transcript(4).slice(1),
  ])
  expect(page.shown()).toEqual(["> to Miler", "Sent", "> to Miller", "Done"])
})

test("a rejected prompt that reappears after a page reload is replaced by its correction", async () => {
  const { call } = await page.send(a, "to Miler")
  await call.respond({ success: false, error: "no model" })
  page = await startTestPage(page.storage)
  await page.open(a, 2, [promptUpdate(a, 2, "to Miler")])
  expect(page.shown()).toEqual(["> to Miler"])
  await page.send(a, "to Miller")
  expect(page.shown()).toEqual(["> to Miller"])
})

test("a rejected text that is sent again keeps its message id, another text gets a new one", async () => {
  const rejected = { success: false, error: "no model" } as const
  const ask = async (message: string, response: AcpPromptResult = rejected) => {
    page.session().sendPrompt({ sessionKey: a, cwd: "/w", message })
    const call = await page.host.call("chat", "sendAcpPrompt")
    await call.respond(response)
    return call.payload.messageId
  }
  const first = await ask("one")
  expect(await ask("one")).toBe(first)
  expect(await ask("two")).not.toBe(first)
  expect(await ask("one")).not.toBe(first)
  const failed = await ask("three", { ...rejected, errorCode: "upstream_timeout" })
  await ask("four", done)
  expect(await ask("three")).not.toBe(failed)
})

test("a rejected prompt isn't shown as failed, even if its run was reported as lost", async () => {
  const { call } = await page.send(a, "one")
  page.host.send("chat:acp-session-update", promptUpdate(a, 1, "one"))
  page.host.send("chat:acp-run-recovery", runReport(a, 1, "one", "terminal", "connection lost"))
  await call.respond({ success: false, error: "unreachable" })
  expect(page.shown()).toEqual([])
})

test("a prompt that timed out can be retried with the same message id, and dismissed with its error", async () => {
  const { call } = await page.send(a, "one")
  await call.respond({ success: false, error: "x", errorCode: "upstream_timeout" })
  expect(page.shown()).toEqual(["> one (failed)"])
  expect(page.session().error).toBe("chat:acp.upstreamTimeout")
  page.session().retryPrompt("one")
  const again = await page.host.call("chat", "sendAcpPrompt")
  expect(again.payload).toMatchObject({ messageId: "one", message: "one" })
  expect(again.payload.promptAttemptId).not.toBe(call.payload.promptAttemptId)
  await again.respond({ success: false, error: "unreachable" })
  expect(page.shown()).toEqual(["> one (failed)"])
  page.session().dismissPrompt("one")
  expect(page.shown()).toEqual([])
  expect(page.session().error).toBeNull()
})

describe("if the agent's process has ended while idle", () => {
  test("the session is reopened and the prompt sent again", async () => {
    const { call, isAccepted } = await page.send(a, "one")
    await call.respond(lost)
    const load = await page.host.call("chat", "loadAcpSession")
    expect(load.payload).toEqual(placeOf(a))
    await load.respond({ success: true, generation: 2, sessionUpdates: [replyUpdate(a, 2, "replayed")] })
    const again = await page.host.call("chat", "sendAcpPrompt")
    expect(again.payload).toMatchObject({ messageId: "one" })
    page.host.send("chat:acp-session-update", replyUpdate(a, 2, "answer"))
    await again.respond({ success: true, generation: 2 })
    expect(await isAccepted).toBe(true)
    expect(page.shown()).toEqual(["> one", "answer"])
  })

  test("the prompt is rejected if the session can't be reopened", async () => {
    const { call, isAccepted } = await page.send(a, "one")
    await call.respond(lost)
    await (await page.host.call("chat", "loadAcpSession")).fail("connection closed")
    expect(await isAccepted).toBe(false)
    expect(page.session()).toMatchObject({ error: "connection closed", sending: false })
    expect(page.shown()).toEqual([])
  })

  test("the prompt is retried only once", async () => {
    const { call, isAccepted } = await page.send(a, "one")
    await call.respond(lost)
    await (await page.host.call("chat", "loadAcpSession")).respond({ success: true, generation: 2 })
    await (await page.host.call("chat", "sendAcpPrompt")).respond(lost)
    expect(await isAccepted).toBe(false)
    expect(page.host.waiting()).toEqual([])
    expect(page.session()).toMatchObject({ error: lost.error, sending: false })
  })
})

describe("if the application was restarted since a file was attached", () => {
  const media = [{ filePath: "/old/1.csv", stagingId: "1", fileName: "Prices.csv", mimeType: "text/csv" }]
  const copy = {
    id: "2",
    stagedPath: "/new/2.csv",
    fileName: "1.csv",
    mimeType: "",
    fileSize: 1,
    preview: null,
  }
  async function retryWithFile() {
    page.session().sendPrompt({ sessionKey: a, cwd: "/w", message: "one", messageId: "one", media })
    await page.host.call("chat", "sendAcpPrompt")
    page = await startTestPage(page.storage)
    await page.open(a, 1)
    const isAccepted = page.session().retryPrompt("one")
    const refused = await page.host.call("chat", "sendAcpPrompt")
    await refused.respond({ success: false, error: "Unknown ACP staged attachment" })
    return { isAccepted, staging: await page.host.call("files", "stagePaths") }
  }

  test("a retry attaches a new copy of the file", async () => {
    const { staging } = await retryWithFile()
    expect(staging.payload).toEqual({ filePaths: ["/old/1.csv"] })
    await staging.respond([copy])
    const { payload } = await page.host.call("chat", "sendAcpPrompt")
    expect(payload).toMatchObject({
      messageId: "one",
      media: [{ ...media[0], filePath: "/new/2.csv", stagingId: "2" }],
    })
  })

  test("a retry reports that the file is missing and keeps the prompt", async () => {
    const { staging, isAccepted } = await retryWithFile()
    await staging.fail("ENOENT: no such file or directory, stat '/old/1.csv'")
    await isAccepted
    expect(page.shown()).toEqual([expect.stringMatching(/^> one.*\(failed\)$/)])
    expect(page.session().error).toBe("chat:acp.filesGone")
  })
})

test("retrying a prompt waits for the response to the first attempt", async () => {
  const first = await page.send(a, "one")
  page.host.send("chat:acp-run-recovery", runReport(a, 1, "one", "terminal", "cancelled"))
  page.host.frame()
  expect(page.shown()).toEqual(["> one (failed)"])
  page.session().retryPrompt("one")
  expect(page.shown()).toEqual(["> one (queued)"])
  await first.call.respond({ success: false, error: "late" })
  await page.host.call("chat", "sendAcpPrompt")
  expect(page.session()).toMatchObject({ sending: true, error: null })
  expect(page.shown()).toEqual(["> one"])
})
