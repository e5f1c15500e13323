import { afterEach, beforeEach, expect, test } from "vitest"
import type { AcpSessionUpdateEnvelope } from "../../../../common/acp-events.ts"
import { replyUpdate, startTestPage, type TestPage } from "../testing/test-kit.ts"

const a = "agent:main:a"
const b = "agent:main:b"
let page: TestPage

beforeEach(async () => {
  page = await startTestPage()
  page.host.always("files", "resolveAttachment", ({ ref, name = "" }) => ({
    ok: true,
    identity: ref.uri,
    displayName: name,
    mimeType: "text/plain",
    target: { kind: "local", scope: "workspace", ref },
  }))
})
afterEach(() => page.host.remove())

const storedPrompt = (text: string) => ({ role: "user", content: `[Working directory: /w]\n\n${text}` })
const storedReply = (text: string) => ({ role: "assistant", content: [{ type: "text", text }] })
const transcript = (...messages: object[]) =>
  page.host.always("sessions", "history", () => ({ success: true, messages }))

function promptChunk(text: string, messageId: string): AcpSessionUpdateEnvelope {
  const update = { sessionUpdate: "user_message_chunk", messageId, content: { type: "text", text } } as const
  return { sessionKey: a, generation: 1, notification: { sessionId: a, update } }
}

test("files are shown at the end of the turn that names them, even if prompts are identical", async () => {
  transcript(storedPrompt("go"), storedReply("MEDIA:one.md"), storedPrompt("go"), storedReply("MEDIA:two.md"))
  const history = [
    promptChunk("go", "1"),
    replyUpdate(a, 1, "A", "2"),
    promptChunk("go", "3"),
    replyUpdate(a, 1, "B", "4"),
  ]
  await page.open(a, 1, history)
  await expect
    .poll(() => page.shown())
    .toEqual(["> go", "A", "<one.md available>", "> go", "B", "<two.md available>"])
})

test("files are also shown in turns that precede the messages that the host returns", async () => {
  transcript(storedReply("B"), storedPrompt("new"), storedReply("C"))
  const history = [promptChunk("old", "1"), replyUpdate(a, 1, "A\nMEDIA:one.md", "2")]
  await page.open(a, 1, [...history, promptChunk("new", "3"), replyUpdate(a, 1, "C", "4")])
  await expect
    .poll(() => page.shown())
    .toEqual(["> old", "A\nMEDIA:one.md", "<one.md available>", "> new", "C"])
})

test("a new reply's files appear, even if its chat was left and reopened meanwhile", async () => {
  await page.open(a, 1)
  const { call } = await page.send(a, "go")
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "A"))
  await page.open(b, 2)
  await page.comeBack(a, 1)
  transcript(storedPrompt("go"), storedReply("A\nMEDIA:one.md"))
  await call.respond({ success: true, generation: 1 })
  await expect.poll(() => page.shown()).toEqual(["> go", "A", "<one.md available>"])
})

test("the files of a prompt that was retried after a later one are shown with its new reply", async () => {
  const history = [promptChunk("go", "go"), replyUpdate(a, 1, "A", "1"), promptChunk("wait", "wait")]
  await page.open(a, 1, [...history, replyUpdate(a, 1, "B", "2")])
  const { call } = await page.send(a, "go")
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "C", "3"))
  const stored = [storedPrompt("go"), storedReply("A"), storedPrompt("wait"), storedReply("B")]
  transcript(...stored, storedPrompt("go"), storedReply("C\nMEDIA:one.md"))
  await call.respond({ success: true, generation: 1 })
  await expect
    .poll(() => page.shown())
    .toEqual(["> go", "A", "> wait", "B", "> go", "C", "<one.md available>"])
})

test("stored durations don't end the timing of a running turn", async () => {
  const timing = { normalizedUserText: "old", userOccurrenceFromTail: 1, durationMs: 5000 }
  page.host.always("sessions", "turnTimings", () => ({
    success: true,
    timings: [timing, { ...timing, normalizedUserText: "new" }],
  }))
  await page.open(a, 1, [promptChunk("old", "1"), replyUpdate(a, 1, "A")])
  await page.send(a, "new")
  await page.open(b, 2)
  await page.comeBack(a, 1)
  await expect
    .poll(() => page.session().turnTimingsByUserMessageId)
    .toMatchObject({
      1: { status: "complete", durationMs: 5000 },
      new: { status: "running" },
    })
})

test("a chat that the agent no longer knows is shown from the gateway's transcript", async () => {
  transcript(storedPrompt("go"), storedReply("A"), { role: "toolResult", content: "no" })
  await page.open(a, 1)
  await expect.poll(() => page.shown()).toEqual(["> go", "A"])
})
