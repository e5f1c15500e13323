import { afterEach, beforeEach, expect, test } from "vitest"
import type { AcpSessionUpdateEnvelope } from "../../../../common/acp-events.ts"
import { replyUpdate, startTestPage, type TestPage } from "../testing/test-kit.ts"

const a = "agent:main:a"
const b = "agent:main:b"
let page: TestPage

async function startPage(storage?: Map<string, unknown>) {
  page = await startTestPage(storage)
  page.host.always("files", "resolveAttachment", ({ ref, name = "" }) => ({
    ok: true,
    identity: ref.uri,
    displayName: name,
    mimeType: "text/plain",
    target: { kind: "local", scope: "workspace", ref },
  }))
}

beforeEach(() => startPage())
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

test("a failed prompt that the gateway never got doesn't attract the files of an earlier one with its text", async () => {
  await page.open(a, 1)
  await page.send(a, "first")
  page.session().sendPrompt({ sessionKey: a, cwd: "/w", message: "go", messageId: "unsent" })
  await startPage(page.storage)
  transcript(storedPrompt("go"), storedReply("MEDIA:one.md"))
  const older = [promptChunk("first", "first"), replyUpdate(a, 1, "MEDIA:old.md", "1")]
  await page.open(a, 1, [...older, promptChunk("go", "2"), replyUpdate(a, 1, "B", "3")])
  const history = ["> first", "MEDIA:old.md", "<old.md available>", "> go", "B", "<one.md available>"]
  await expect.poll(() => page.shown()).toEqual([...history, "> go (failed)"])
  page.session().dismissPrompt("unsent")
  expect(page.shown()).toEqual(history)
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
  page.host.send("chat:acp-session-update", promptChunk("go", "go"))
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
  page.host.send("chat:acp-session-update", promptChunk("go", "go"))
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "C", "3"))
  const stored = [storedPrompt("go"), storedReply("A"), storedPrompt("wait"), storedReply("B")]
  transcript(...stored, storedPrompt("go"), storedReply("C\nMEDIA:one.md"))
  await call.respond({ success: true, generation: 1 })
  await expect
    .poll(() => page.shown())
    .toEqual(["> go", "A", "> wait", "B", "> go", "C", "<one.md available>"])
})

test("a file that a reply names before it fails is shown", async () => {
  await page.open(a, 1)
  const { call } = await page.send(a, "go")
  page.host.send("chat:acp-session-update", promptChunk("go", "go"))
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "MEDIA:one.md"))
  await call.respond({ success: false, error: "overloaded" })
  await expect.poll(() => page.shown()).toEqual(["> go (failed)", "MEDIA:one.md", "<one.md available>"])
})

test("a missing file is shown once, even if the transcript gets the reply only later", async () => {
  page.host.always("files", "resolveAttachment", ({ name = "" }) => ({
    ok: false,
    displayName: name,
    error: "notFound",
  }))
  await page.open(a, 1)
  const { call } = await page.send(a, "go")
  page.host.send("chat:acp-session-update", promptChunk("go", "go"))
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, "MEDIA:one.md", "1"))
  await call.respond({ success: true, generation: 1 })
  const files = () => page.shown().filter(line => line.startsWith("<"))
  await expect.poll(files).toEqual(["<one.md unavailable>"])
  transcript(storedPrompt("go"), { ...storedReply("MEDIA:one.md"), id: "1" }, storedReply("MEDIA:two.md"))
  await expect.poll(files).toEqual(["<one.md unavailable>", "<two.md unavailable>"])
})

test("after a reload, each attempt to answer a prompt keeps its own files", async () => {
  const first = [storedPrompt("go"), storedReply("A\nMEDIA:a.md"), storedPrompt("wait"), storedReply("B")]
  transcript(...first, storedPrompt("go"), storedReply("C\nMEDIA:c.md"))
  const turn = (prompt: string, reply: string) => [
    promptChunk(prompt, prompt),
    replyUpdate(a, 1, reply, reply),
  ]
  await page.open(a, 1, [...turn("go", "A"), ...turn("wait", "B"), ...turn("go", "C")])
  await expect
    .poll(() => page.shown())
    .toEqual(["> go", "A", "<a.md available>", "> wait", "B", "> go", "C", "<c.md available>"])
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
