import i18next from "i18next"
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest"
import type { AcpSessionUpdateEnvelope } from "../../../common/acp-events.ts"
import { promptUpdate, replyUpdate, startTestPage, type TestPage } from "../session/testing/test-kit.ts"

const a = "agent:main:a"
const b = "agent:main:b"
const task = "11111111-2222-3333-4444-555555555555"
const started = `Background task started for image generation (${task})`
/** Replaces the browser's `Image`. */
class Image {
  naturalWidth = 512
  naturalHeight = 512
  onload = () => {}
  onerror = () => {}
  set src(source: string) {
    queueMicrotask(source.includes("damaged") ? this.onerror : this.onload)
  }
}

let page: TestPage
let images: typeof import("./index.ts")

beforeAll(() => i18next.init({ lng: "cimode" }))
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ["Date"] })
  page = await startTestPage()
  images = await import("./index.ts")
  vi.stubGlobal("Image", Image)
  page.host.always("files", "resolveAttachment", ({ ref, name = "" }) =>
    ref.uri.includes("lost")
      ? { ok: false, displayName: name, error: "notFound" }
      : {
          ok: true,
          identity: ref.uri,
          displayName: name,
          mimeType: "image/png",
          target: { kind: "local", scope: "brantlix-media", ref },
        },
  )
  page.host.always("media", "thumbnails", ({ paths }) =>
    Object.fromEntries(
      paths.flatMap(path =>
        "key" in path ? [[path.key, { preview: `data:${path.key}`, fileSize: 1 }]] : [],
      ),
    ),
  )
})
afterEach(() => {
  vi.unstubAllGlobals()
  page.host.remove()
  vi.useRealTimers()
})

const update = (generation: number, fields: object, historical = false): AcpSessionUpdateEnvelope => ({
  sessionKey: a,
  generation,
  ...(historical && { historical }),
  notification: { sessionId: a, update: fields as never },
})
const imageRequest = (generation: number, historical = false) => [
  update(generation, { sessionUpdate: "tool_call", toolCallId: "draw", title: "A lake" }, historical),
  update(
    generation,
    {
      sessionUpdate: "tool_call_update",
      toolCallId: "draw",
      status: "completed",
      content: [{ type: "content", content: { type: "text", text: started } }],
    },
    historical,
  ),
]
/** The agent's report on the finished image, as replayed after a load. */
const replayedReport = (generation: number, text: string, ...mediaUrls: string[]) =>
  update(
    generation,
    {
      sessionUpdate: "tool_call_update",
      toolCallId: "draw",
      rawOutput: { sourceReplySink: "internal-ui", status: "ok", sourceReply: { text, mediaUrls } },
    },
    true,
  )
const message = (text: string) => ({
  id: `image_generate:${task}`,
  role: "assistant",
  provenance: { kind: "inter_session" },
  content: [{ type: "text", text }],
})
const deliver = (text = "Generated image is ready.\nMEDIA:/m/lake.png") =>
  images.addImageOfChatEvent({
    runId: `image_generate:${task}`,
    sessionKey: a,
    state: "final",
    message: message(text),
  })
const expectShown = (...items: string[]) => expect.poll(() => page.shown()).toEqual(items)
const ready = "imageGeneration.generatedReady|image"

test("a late image appears below its tool call and doesn't split the reply being streamed", async () => {
  await page.open(a, 1)
  for (const one of [...imageRequest(1), replyUpdate(a, 1, "On its")])
    page.host.send("chat:acp-session-update", one)
  page.host.frame()
  expect(page.session().pendingImageGenerationTaskIds).toEqual([task])
  vi.setSystemTime(Date.now() + 240_000)
  deliver()
  await expectShown("tool:draw", ready, "On its")
  page.host.send("chat:acp-session-update", replyUpdate(a, 1, " way"))
  page.host.frame()
  expect(page.shown().at(-1)).toBe("On its way")
  expect(page.session().pendingImageGenerationTaskIds).toEqual([])
  const { itemOrder, itemsById } = page.session().timeline
  expect(itemsById.get(itemOrder[1]!)).toMatchObject({
    parts: [
      {},
      { source: "data:/m/lake.png", fileRef: { sessionKey: a, generation: 1, uri: "/m/lake.png" } },
    ],
  })
})

test.each([
  [
    "the reason for a failure",
    "The picture could not be made: quota",
    "The picture could not be made: quota",
  ],
  ["a missing file", "Generated image is ready.\nMEDIA:/m/lost.png", "imageGeneration.previewUnavailable"],
  ["a corrupt file", "Generated image is ready.\nMEDIA:/m/damaged.png", "imageGeneration.previewUnavailable"],
])("the chat reports %s in place of the image", async (_, text, expected) => {
  await page.open(a, 1, imageRequest(1, true))
  deliver(text)
  await expectShown("tool:draw", expected)
})

test("an image reported by the event, the agent and the transcript is shown once", async () => {
  page.host.always("sessions", "history", () => ({
    success: true,
    messages: [
      { role: "user", content: "go" },
      { role: "toolResult", toolName: "image_generate", toolCallId: "draw", content: started },
      { role: "user", content: "next" },
      {
        role: "user",
        content: "[Inter-session message] …\nstatus: ok",
        provenance: {
          kind: "inter_session",
          sourceTool: "image_generate",
          sourceSessionKey: `image_generate:${task}`,
        },
      },
      message("Generated image is ready.\nMEDIA:/m/lake.png"),
    ],
  }))
  const history = [promptUpdate(a, 1, "go"), ...imageRequest(1, true), promptUpdate(a, 1, "next")]
  await page.open(a, 1, history)
  // So far, only the transcript has reported the image.
  await expectShown("> go", "tool:draw", ready, "> next")
  deliver()
  await page.host.settled()
  await expectShown("> go", "tool:draw", ready, "> next")

  const again = history.map(one => ({ ...one, generation: 2 }))
  await page.open(a, 2, [...again, replayedReport(2, "Generated image is ready.", "/m/lake.png")])
  await expectShown("> go", "tool:draw", ready, "> next")
  await page.host.settled()
  expect(page.shown()).toHaveLength(4)
})

test("an image that arrives just as its chat is left is there when the chat is shown again", async () => {
  await page.open(a, 1)
  for (const one of [promptUpdate(a, 1, "go"), ...imageRequest(1)])
    page.host.send("chat:acp-session-update", one)
  page.host.frame()
  deliver()
  await page.open(b, 2)
  await page.host.settled()
  expect(page.shown()).toEqual([])
  await page.comeBack(a, 1)
  await expectShown("> go", "tool:draw", ready)
})

test("an image that names no task or tool call belongs to the latest task, unless that is too old", async () => {
  await page.open(a, 1, imageRequest(1, true))
  const details = { sourceReplySink: "internal-ui", sourceReply: { mediaUrl: "/m/lake.png" } }
  const event = { type: "tool.completed", runId: "r", sessionKey: a, name: "message", result: { details } }
  // The only task was replayed, and nothing says that the image belongs to it.
  images.addImageOfRuntimeEvent(event)
  await page.host.settled()
  expect(page.shown()).toEqual(["tool:draw"])

  const another = "99999999-2222-3333-4444-555555555555"
  const text = started.replace(task, another)
  const content = [{ type: "content", content: { type: "text", text } }]
  page.host.send(
    "chat:acp-session-update",
    update(1, { sessionUpdate: "tool_call_update", toolCallId: "again", content }),
  )
  page.host.frame()
  vi.setSystemTime(Date.now() + 196_000)
  images.addImageOfRuntimeEvent(event)
  await page.host.settled()
  expect(page.shown()).toEqual(["tool:draw", "tool:again"])
  vi.setSystemTime(Date.now() - 2000)
  images.addImageOfRuntimeEvent(event)
  await expectShown("tool:draw", "tool:again", ready)
})

test("an image that an old reply mentions isn't taken for a generated one", async () => {
  await page.open(a, 1, [
    ...imageRequest(1, true),
    { ...replyUpdate(a, 1, "MEDIA:/w/logo.png"), historical: true },
  ])
  await page.host.settled()
  expect(page.shown()).toEqual(["tool:draw", "MEDIA:/w/logo.png"])
})
