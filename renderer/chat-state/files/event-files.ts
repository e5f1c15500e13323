import type { RuntimeEvent, ToolStartedEvent } from "../../../common/runtime-event.ts"
import { contentBlocksText, messageFields } from "../message-text/message-content.ts"
import type { AttachedFile } from "../types.ts"
import { attachedFileFromRef } from "./attached-files.ts"
import { fileWriteAttachment, fileWriteCallFromArgs } from "./file-writes.ts"
import { imageBlocksToAttachments } from "./image-blocks.ts"
import { extractMediaAttachedMarkers } from "./media-markers.ts"
import { extractMediaRefs } from "./path-scanners.ts"

const resultFields = ["content", "output", "summary", "error", "stdout", "stderr"]

export function toolResultTexts(result: unknown): string[] {
  const fields = Array.isArray(result) ? {} : messageFields(result)
  return [result, ...resultFields.map(name => fields[name])]
    .map(contentBlocksText)
    .filter(text => text.trim() !== "")
}

/**
 * Returns the files of a finished tool call: the one that it has written, and those in its result. Images only count
 * with a marker, such as `[media attached: …]`.
 */
export function toolResultAttachments(
  event: RuntimeEvent,
  earlier: readonly RuntimeEvent[],
  workspacePath?: string,
): AttachedFile[] {
  if (event.type !== "tool.completed") return []
  const { toolCallId, result, isError } = event
  const call = earlier.findLast(
    (one): one is ToolStartedEvent => one.type === "tool.started" && one.toolCallId === toolCallId,
  )
  const write = call && fileWriteCallFromArgs(call.toolCallId, call.name, call.args)
  const written = fileWriteAttachment(write, { isError }, workspacePath)
  const documents = imageBlocksToAttachments(result)
    .filter(({ mimeType }) => !mimeType.startsWith("image/"))
    .map((file): AttachedFile => ({ ...file, source: file.source ?? "tool-result" }))

  const named = toolResultTexts(result).flatMap(text => [
    ...extractMediaAttachedMarkers(text),
    ...extractMediaRefs(text).filter(({ mimeType }) => !mimeType.startsWith("image/")),
  ])
  const files = [...Map.groupBy(named, ({ filePath }) => filePath).values()].map(([ref]) =>
    attachedFileFromRef(ref!, "tool-result"),
  )
  return [...(written ? [written] : []), ...documents, ...files]
}
