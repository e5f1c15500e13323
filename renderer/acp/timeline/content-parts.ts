import { type DescribedFile, fileDataOf } from "../../../common/prompt-files.ts"
import { attachedFileFromRef } from "../../chat-state/files/attached-files.ts"
import { extractMediaAttachedMarkers } from "../../chat-state/files/media-markers.ts"
import { nonBlankText } from "../../chat-state/message-text/message-content.ts"
import { fileMarkers, withoutPatterns } from "../../chat-state/message-text/user-text.ts"
import { createAttachmentPart } from "./attachments.ts"
import { asList, asNumber, asRecord, asText } from "./typed-fields.ts"
import type { AcpMessagePart } from "./types.ts"

/** The position of a content block, and who wrote it. */
export interface BlockContext {
  role: "user" | "assistant"
  messageId: string
  segmentIndex: number
  blockIndex: number
}

type Fields = Record<string, unknown>

export function acpContentBlockToPart(value: unknown, context: BlockContext): AcpMessagePart {
  const block = asRecord(value) ?? {}
  switch (block.type) {
    case "text":
      return { kind: "markdown", text: asText(block.text) ?? "" }
    case "image":
      return imagePart(block, context)
    case "resource_link":
      return attachmentPart(block, context, stagingIdOf(block, context))
    case "resource":
      return attachmentPart(asRecord(block.resource) ?? {}, context)
    default:
      return { kind: "error", message: `Unsupported ACP content block: ${block.type}` }
  }
}

export function acpContentBlocksToParts(blocks: unknown, context: Omit<BlockContext, "blockIndex">) {
  const parts: AcpMessagePart[] = []
  for (const block of asList(blocks)) {
    parts.push(...contentBlockParts(block, { ...context, blockIndex: parts.length }))
  }
  return parts
}

/**
 * Converts a content block to parts. In the user's messages, text that stands for files becomes these files again:
 * descriptions for models without vision support, and lines that the other chat page adds.
 */
export function contentBlockParts(block: unknown, context: BlockContext): AcpMessagePart[] {
  const described = context.role === "user" ? describedFiles(block) : []
  const text = context.role === "user" ? (asText(asRecord(block)?.text) ?? "") : ""
  const files = described.length > 0 ? described : namedFiles(text)
  if (files.length === 0) return [acpContentBlockToPart(block, context)]
  const typed = described.length > 0 ? "" : withoutPatterns(text, fileMarkers).trim()
  const texts = typed ? [{ kind: "markdown" as const, text: typed }] : []
  const start = context.blockIndex + texts.length
  return [
    ...texts,
    ...files.map(({ fileName, stagingId, ...file }, index) =>
      attachmentPart({ ...file, name: fileName }, { ...context, blockIndex: start + index }, stagingId),
    ),
  ]
}

const namedFiles = (text: string): DescribedFile[] =>
  extractMediaAttachedMarkers(text).map(marker => {
    const { fileName, mimeType, filePath } = attachedFileFromRef(marker)
    return { uri: filePath, fileName, mimeType }
  })

export const describedFiles = (block: unknown): DescribedFile[] => fileDataOf(block).described ?? []

const toolContext: BlockContext = {
  role: "assistant",
  messageId: "tool-content",
  segmentIndex: 0,
  blockIndex: 0,
}

export function acpToolContentToPart(value: unknown, context: BlockContext = toolContext): AcpMessagePart {
  const content = asRecord(value) ?? {}
  switch (content.type) {
    case "content":
      return acpContentBlockToPart(content.content, context)
    case "diff":
      return {
        kind: "markdown",
        text: `Diff: ${asText(content.path) ?? ""}\n\n${asText(content.newText) ?? ""}`,
      }
    case "terminal":
      return { kind: "markdown", text: `Terminal: ${asText(content.terminalId) ?? ""}` }
    default:
      return { kind: "error", message: "Unsupported ACP tool content" }
  }
}

export function acpToolContentsToParts(contents: unknown, context: BlockContext = toolContext) {
  return asList(contents).map((content, blockIndex) =>
    acpToolContentToPart(content, { ...context, blockIndex }),
  )
}

function imagePart(block: Fields, context: BlockContext): AcpMessagePart {
  const uri = asText(block.uri) ?? ""
  const mimeType = asText(block.mimeType)
  if (context.role === "user" && uri) {
    const name = fileDataOf(block).fileName
    return attachmentPart({ uri, name, mimeType }, context, stagingIdOf(block, context))
  }
  const isUrl = /^\s*(https?:|blob:|file:|data:image\/)/i.test(uri)
  const source =
    !isUrl && mimeType && typeof block.data === "string" ? `data:${mimeType};base64,${block.data}` : uri
  return { kind: "image", source, ...(mimeType !== undefined && { mimeType }) }
}

function attachmentPart(fields: Fields, context: BlockContext, stagingId?: string): AcpMessagePart {
  const uri = nonBlankText(fields.uri) ?? ""
  const { messageId, segmentIndex, blockIndex } = context
  return createAttachmentPart({
    messageId,
    segmentIndex,
    blockIndex,
    uri,
    name: nonBlankText(fields.name) ?? nonBlankText(fields.title) ?? lastSegment(uri),
    mimeType: nonBlankText(fields.mimeType),
    size: asNumber(fields.size),
    stagingId,
    unavailableReason: uri ? undefined : "invalidReference",
  })
}

function lastSegment(uri: string): string {
  const path = uri.replace(/[?#].*$/s, "")
  return path.split(/[/\\]/).findLast(segment => segment !== "") ?? uri
}

function stagingIdOf(block: Fields, { role }: BlockContext): string | undefined {
  return role === "user" ? fileDataOf(block).stagingId : undefined
}
