import { describe, expect, test } from "vitest"
import {
  applyAttachmentResolution,
  attachmentFingerprint,
  createAttachmentPart,
  listPendingAttachments,
  newlyPendingAttachments,
} from "./attachments.ts"
import { acpContentBlockToPart } from "./content-parts.ts"
import { formatResourceLinkText } from "./prompt-text.ts"
import { insertImageGenerationSegment, upsertTranscriptMediaSegment } from "./synthetic-segments.ts"
import { createEmptyAcpTimeline, upsertTimelineItem } from "./timeline.ts"
import type { AcpAttachmentPart, AcpMessagePart, AcpMessageSegment, AcpTimeline } from "./types.ts"

const file = (name: string, source: AcpAttachmentPart["source"] = "acp-resource") =>
  createAttachmentPart({ messageId: name, segmentIndex: 0, blockIndex: 0, uri: `/${name}`, name, source })

function timelineOf(...messages: [role: "user" | "assistant", ...parts: AcpMessagePart[]][]): AcpTimeline {
  return messages.reduce(
    (timeline, [role, ...parts], index) => {
      const messageId = `${index}`
      const fields = { kind: "message-segment", segmentIndex: 0, blockCount: 0 } as const
      return upsertTimelineItem(timeline, { ...fields, id: `${index}:0`, role, messageId, parts })
    },
    createEmptyAcpTimeline("s", 1),
  )
}

/** Resolves all attachments as the host does. The part of a name after its colon becomes the file's identity. */
function resolveAll(timeline: AcpTimeline): AcpTimeline {
  return listPendingAttachments(timeline).reduce((changed, { attachment, fingerprint }) => {
    const { name, uri } = attachment.reference
    const ref = { sessionKey: "s", generation: 1, uri }
    return applyAttachmentResolution(changed, {
      attachmentId: attachment.attachmentId,
      expectedFingerprint: fingerprint,
      result: {
        ok: true,
        identity: name.split(":")[1]!,
        displayName: name,
        mimeType: "text/plain",
        target: { kind: "local", scope: "workspace", ref },
      },
    })
  }, timeline)
}

const names = (timeline: AcpTimeline) =>
  timeline.itemOrder.flatMap(id => {
    const item = timeline.itemsById.get(id)
    const parts = item?.kind === "message-segment" ? item.parts : []
    return parts.map(part => (part.kind === "attachment" ? part.reference.name : part.kind))
  })

const image = { kind: "image", source: "", mediaIdentity: "x" } as const

test.each<[string, AcpTimeline, string[]]>([
  [
    "one from the conversation is preferred to one from the transcript",
    timelineOf(["assistant", file("a:x", "brantlix-media"), file("b:x")]),
    ["b:x"],
  ],
  [
    "the conversation's one may also come first",
    timelineOf(["assistant", file("a:x")], ["assistant", file("b:x", "brantlix-media")]),
    ["a:x"],
  ],
  [
    "each side of each turn keeps its own",
    timelineOf(["user", file("a:x")], ["assistant", file("b:x")], ["user"], ["assistant", file("c:x")]),
    ["a:x", "b:x", "c:x"],
  ],
  ["an image replaces its file", timelineOf(["assistant", file("a:x"), image]), ["image"]],
])("duplicate attachments are hidden: %s", (_name, timeline, expected) => {
  expect(names(resolveAll(timeline))).toEqual(expected)
})

test("a file of a withdrawn message doesn't hide its duplicate in the next message", () => {
  const timeline = timelineOf(["user", file("a:x")], ["user", file("b:x")])
  const item = timeline.itemsById.get("0:0") as AcpMessageSegment
  expect(names(resolveAll(upsertTimelineItem(timeline, { ...item, withdrawn: true })))).toContain("b:x")
})

test("the resolution of an outdated attachment changes nothing", () => {
  const timeline = timelineOf(["assistant", file("a:x")])
  const { attachmentId } = file("a:x")
  const result = { ok: false, displayName: "a", error: "notFound" } as const
  const resolution = { attachmentId, expectedFingerprint: attachmentFingerprint(file("old:x")), result }
  expect(applyAttachmentResolution(timeline, resolution)).toBe(timeline)
})

test("only attachments that have just become pending are listed", () => {
  const before = timelineOf(["assistant", file("a:x")])
  const after = timelineOf(["assistant", file("a:x")], ["assistant", file("b:y")])
  expect(newlyPendingAttachments(before, after).map(({ itemId }) => itemId)).toEqual(["1:0"])
})

describe("content blocks", () => {
  const context = { role: "user", messageId: "m", segmentIndex: 0, blockIndex: 0 } as const
  const image = {
    type: "image",
    data: "AAAA",
    mimeType: "image/png",
    uri: "/staged/1.png",
    _meta: { tarvo: { stagingId: "s1", fileName: "cat.png" } },
  }

  test.each<[string, object, object]>([
    [
      "a user's image becomes an attachment",
      image,
      { reference: { name: "cat.png", stagingId: "s1", uri: image.uri } },
    ],
    [
      "a resource without a URI is unavailable",
      { type: "resource", resource: { title: "T" } },
      { reference: { name: "T" }, access: { status: "unavailable", reason: "invalidReference" } },
    ],
    [
      "a link is named after the last part of its path",
      { type: "resource_link", uri: "https://x/y/z.pdf?a=/b" },
      { reference: { name: "z.pdf" }, access: { status: "pending" } },
    ],
    [
      "an unsupported block becomes a message that says so",
      { type: "audio" },
      { message: "Unsupported ACP content block: audio" },
    ],
  ])("%s", (_name, block, expected) => {
    expect(acpContentBlockToPart(block, context)).toMatchObject(expected)
  })

  test("an agent's image becomes an image with a data URL", () => {
    const part = acpContentBlockToPart(image, { ...context, role: "assistant" })
    expect(part).toMatchObject({ kind: "image", source: "data:image/png;base64,AAAA" })
  })
})

test.each([
  ["", undefined, "[Resource link]"],
  ["/tmp/a.pdf", "Q(1)", "[Resource link (Q\\(1\\))] /tmp/a.pdf"],
  ["/a\n[b]\u0007", undefined, "[Resource link] /a\\n[b]\\x07"],
])("the link to %j with the title %j is written as %j", (uri, title, text) => {
  expect(formatResourceLinkText(uri, title)).toBe(text)
})

describe("segments from other sources", () => {
  const chat = timelineOf(["user"], ["assistant", image], ["user"], ["assistant"])

  test("the transcript's files are added at the end of their turn, and replaced in place", () => {
    const media = {
      turnId: "0",
      evidenceId: "e",
      attachments: [file("a:x")],
      source: "brantlix-media",
    } as const
    const once = upsertTranscriptMediaSegment(chat, media)
    expect(once.itemOrder).toEqual(["0:0", "1:0", "compat:brantlix-media:e:0", "2:0", "3:0"])
    expect(upsertTranscriptMediaSegment(once, media).itemOrder).toEqual(once.itemOrder)
    expect(upsertTranscriptMediaSegment(chat, { ...media, turnId: "2" }).itemOrder.at(-1)).toContain("compat")
    expect(upsertTranscriptMediaSegment(chat, { ...media, turnId: "none" })).toBe(chat)
  })

  test("generated images are inserted after their tool call, and replaced in place", () => {
    const images = { messageId: "i", evidenceId: "e", parts: [image] }
    const once = insertImageGenerationSegment(chat, { ...images, afterItemId: "1:0" })
    expect(once.itemOrder).toEqual(["0:0", "1:0", "i:0", "2:0", "3:0"])
    expect(insertImageGenerationSegment(once, images).itemOrder).toEqual(once.itemOrder)
    expect(insertImageGenerationSegment(chat, { ...images, afterItemId: "none" }).itemOrder.at(-1)).toBe(
      "i:0",
    )
  })
})
