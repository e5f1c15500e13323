/*
 * Pins down how generated images are recognised, from a path in a reply's text up to whole
 * transcripts and gateway events. The first tests cover the parts: references, captions,
 * candidates, task ids and evidence keys. The later ones feed small hand-built messages through
 * the transcript and gateway readers and compare the evidence that comes out. The message builders
 * in the middle derive the call id from the task id, so a completion that is credited to the wrong
 * start shows up.
 */
import { expect, test } from "vitest"
import { imageTaskIdFromKey, imageTaskIdFromSessionKey } from "../../../chat-state/image-task-ids.ts"
import { collectImageCandidates } from "./candidates.ts"
import { type ImageGenerationEvidence, imageGenerationEvidenceKey } from "./evidence.ts"
import {
  imageGenerationEvidenceFromChatMessage,
  imageGenerationEvidenceFromRuntimeEvent,
} from "./from-gateway-events.ts"
import { imageGenerationFromTranscript } from "./from-transcript.ts"
import { referencedImages, replyCaption } from "./replies.ts"

const [one, two] = ["11111111-2222-3333-4444-555555555555", "99999999-2222-3333-4444-555555555555"]

// A path in mid-sentence ends at an extension that is followed by a space, punctuation or the end
// of the line, so spaces within it are fine. Extensions match in lower case only, which rules out
// out.PNG. Brackets and quotes are accepted just where the reference has a line of its own, as in
// the row with "Ann's (old)".
test.each([
  ["MEDIA:/tmp/out.png，done", "/tmp/out.png"],
  ["see media:~/a b.webp!", "~/a b.webp"],
  ["MEDIA:C:\\img\\a.jpg", "C:\\img\\a.jpg"],
  ["MEDIA:/tmp/out.PNG", undefined],
  ["xMEDIA:/tmp/a.png", undefined],
  ["MEDIA:relative/a.png", undefined],
  ["There:\nMEDIA:/home/Ann's (old)/a.png\nSee it?", "/home/Ann's (old)/a.png"],
  ["MEDIA:/a.png, MEDIA:/b.png", "/a.png"],
])("finds the first valid MEDIA: image path, if there is one, in %s", (reply, path) => {
  expect(referencedImages(reply)[0]?.filePath).toBe(path)
})

test("an image's caption is the reply's text without its MEDIA: lines", () => {
  // Removing the reference leaves blank lines on both sides of the text. These go too, while a
  // reply that was nothing but a reference has no caption at all.
  expect(replyCaption("\n  \nHere it is\nMEDIA:/tmp/a.png\n")).toBe("Here it is")
  expect(replyCaption("MEDIA:/tmp/a.png")).toBeUndefined()
})

test("an image that a record names in several fields is collected once", () => {
  const sent = "https://host/api/chat/media/outgoing/1"
  const record = {
    mediaUrl: "/a.png",
    mediaUrls: ["/a.png", "https://host/page", "/b.pdf", sent],
    _attachedFiles: [{ gatewayUrl: "/files/7", mimeType: "image/gif" }, { path: "/c.txt" }],
  }
  // "/a.png" is named twice and kept once. The page and the PDF are dropped because neither has an
  // image type, but the outgoing media URL stays without one, since its path alone marks it as
  // sent by the gateway. "/files/7" counts because it is given as a gatewayUrl with an image type.
  expect(collectImageCandidates(record)).toEqual([
    { key: "/a.png", filePath: "/a.png", mimeType: "image/png" },
    { key: sent, gatewayUrl: sent },
    { key: "/files/7", gatewayUrl: "/files/7", mimeType: "image/gif" },
  ])
  // A type given by the record beats the one that the extension suggests.
  expect(collectImageCandidates({ mediaUrl: "/a.png", mimeType: "application/pdf" })).toEqual([])
})

test("an image task's id is found anywhere in a key, but only at the start of a session key", () => {
  for (const [key, inKey, inSession] of [
    [`agent:main:image_generate:${one}`, one, undefined],
    [`image_generate:${one}:x`, one, one],
    [`image_generate:${one}x`, undefined, undefined],
  ]) {
    // The last key shows that an id directly followed by another letter isn't accepted.
    expect([imageTaskIdFromKey(key), imageTaskIdFromSessionKey(key)]).toEqual([inKey, inSession])
  }
})

test("neither the order of images nor duplicates change the evidence key", () => {
  const key = (...keys: string[]) =>
    imageGenerationEvidenceKey({
      candidates: keys.map(key => ({ key })),
    } as unknown as ImageGenerationEvidence)
  // Both calls reduce to the sorted list ["a","b"].
  expect(key("b", "a")).toBe(key("a", "b", "a"))
})

const start = (taskId: string) => ({
  role: "toolResult",
  toolName: "image_generate",
  toolCallId: `call ${taskId}`,
  content: `Background task started for image generation (${taskId})`,
})
/**
 * Notices have the role "user", so the transcript reader must tell them from real prompts such as
 * `question`.
 */
const notice = (taskId: string, status = "ok") => ({
  role: "user",
  content: `[Inter-session message] sourceSession=image_generate:${taskId} sourceTool=image_generate\nstatus: ${status}`,
})
const assistantMessage = (content: string) => ({ role: "assistant", content })
const question = { role: "user", content: "Next" }

// The expected strings hold the task's id and its first image, or the caption if there is no
// image. In the first case, "Soon" gives no completion, because a successful notice keeps waiting
// for an image. In the third, the question closes both tasks, and each notice opens its own again.
test.each<[string, object[], string[]]>([
  [
    "an image is found after its notice",
    [start(one), notice(one), assistantMessage("Soon"), assistantMessage("MEDIA:/a.png")],
    [`${one} /a.png`],
  ],
  [
    "a failed task has only a text",
    [start(one), notice(one, "failed"), assistantMessage("No quota")],
    [`${one} No quota`],
  ],
  [
    "images of several tasks may come after the next prompt",
    [
      start(one),
      start(two),
      question,
      notice(one),
      assistantMessage("MEDIA:/1.png"),
      notice(two),
      assistantMessage("MEDIA:/2.png"),
    ],
    [`${one} /1.png`, `${two} /2.png`],
  ],
  [
    "an image in an ordinary reply is ignored",
    [start(one), assistantMessage("Like MEDIA:/logo.png"), question],
    [],
  ],
  ["a notice of an unknown task is ignored", [notice(one), assistantMessage("MEDIA:/a.png")], []],
])("image tasks in a transcript: %s", (_, messages, expected) => {
  const { completions } = imageGenerationFromTranscript(messages, "s")
  expect(
    completions.map(({ taskId, candidates, caption }) => `${taskId} ${candidates[0]?.key ?? caption}`),
  ).toEqual(expected)
  for (const { taskId, toolCallId } of completions) expect(toolCallId).toBe(`call ${taskId}`)
})

test("an image sent with the gateway's message tool is found, unless sending it failed", () => {
  const details = {
    sourceReplySink: "internal-ui",
    status: "ok",
    sourceReply: { text: "Done", mediaUrls: ["/a.png"] },
  }
  const result = { role: "toolResult", toolName: "message", details }
  const evidence = imageGenerationEvidenceFromChatMessage({ message: { runId: "r", message: result } })
  // The evidence id joins the run id from the wrapper with the image's key from the details.
  expect(evidence).toMatchObject({
    caption: "Done",
    candidates: [{ key: "/a.png" }],
    evidenceId: "gateway:r:/a.png",
  })
  // The deliveryStatus outweighs the status, which is still "ok" here.
  const failed = { ...result, details: { ...details, deliveryStatus: "failed" } }
  expect(imageGenerationEvidenceFromChatMessage({ message: failed })).toBeUndefined()

  const event = { type: "tool.completed", runId: "r", name: "message", toolCallId: "t", result: { details } }
  expect(imageGenerationEvidenceFromRuntimeEvent(event)).toMatchObject({ caption: "Done", toolCallId: "t" })
  // The event's own error flag is enough to reject it, even though the details still report a
  // success.
  expect(imageGenerationEvidenceFromRuntimeEvent({ ...event, isError: true })).toBeUndefined()
})
