import { fileBaseName } from "../../files/file-types.ts"
import { resolveToolFilePath } from "../../files/writing-tools.ts"
import { isUserBoundary } from "../history/turns.ts"
import { contentBlocksText } from "../message-text/message-content.ts"
import { hasToolCalls } from "../message-text/tool-calls.ts"
import { isToolResultRole } from "../message-text/visibility.ts"
import type { AttachedFile, ChatMessage } from "../types.ts"
import {
  attachedFileFromRef,
  externalAttachment,
  filterNewAttachments,
  pushUnique,
} from "./attached-files.ts"
import { extractStructuredUrls } from "./file-urls.ts"
import {
  collectFileWriteCalls,
  type FileWriteCall,
  fileWriteAttachment,
  findFileWriteCall,
} from "./file-writes.ts"
import { imageBlocksToAttachments } from "./image-blocks.ts"
import { extractMarkdownImageUrls } from "./markdown-images.ts"
import { extractMediaAttachedMarkers } from "./media-markers.ts"
import { extractFileUrls, extractLocalFileRefs } from "./path-scanners.ts"
import { collectToolCallFilePaths, toolCallFilePath, withFiles } from "./tool-paths.ts"

/** Parts of the names of tools that generate images, videos, personas and voices. */
const mediaSkills = ["lumarix", "image-studio", "digital-persona", "voice-video-clone"]

/** Whether the images in a tool's result are what it was called for, not what it has read. */
export function isMediaToolResult(message: ChatMessage): boolean {
  const name = String(message.toolName ?? "").toLowerCase()
  return (
    ["image_generate", "message"].includes(name) ||
    mediaSkills.some(word => name.includes(word)) ||
    /\bmedia:/i.test(contentBlocksText(message.content))
  )
}

/** Returns the files that a tool call has produced, according to its result and its arguments. */
export function toolResultMessageFiles(
  result: ChatMessage,
  callPath: string | undefined,
  write: FileWriteCall | undefined,
  workspacePath?: string,
): AttachedFile[] {
  const written = fileWriteAttachment(write, result, workspacePath)
  const files: AttachedFile[] = written ? [written] : []
  if (result.isError === true) return files
  const isMedia = isMediaToolResult(result)
  const isWanted = ({ mimeType }: { mimeType: string }) => isMedia || !mimeType.startsWith("image/")

  for (const [index, image] of imageBlocksToAttachments(result.content).filter(isWanted).entries()) {
    // The call names a single path, which is that of the first image.
    const filePath = index === 0 && callPath && resolveToolFilePath(callPath, workspacePath)
    const place = filePath ? { filePath, fileName: fileBaseName(filePath) || "image" } : {}
    pushUnique(files, { ...image, ...place, source: "tool-result" })
  }
  const text = contentBlocksText(result.content)
  const marked = extractMediaAttachedMarkers(text)
  const named = extractLocalFileRefs(text).filter(isWanted)
  for (const ref of [...marked, ...named]) pushUnique(files, attachedFileFromRef(ref, "tool-result"))
  if (isMedia) {
    const urls = [
      ...extractFileUrls(text),
      ...extractStructuredUrls(result.content),
      ...extractStructuredUrls(result.details),
    ]
    for (const url of urls) pushUnique(files, externalAttachment(url))
  }
  return files
}

/**
 * Returns the files of a tool result that arrives while the reply is being written. `messages` are those of the turn,
 * newest first. One of them contains the call.
 */
export function liveToolResultFiles(
  result: ChatMessage,
  messages: readonly (ChatMessage | null)[],
  workspacePath?: string,
): AttachedFile[] {
  const id = result.toolCallId ?? ""
  const inCalls = <Found>(find: (message: ChatMessage) => Found | undefined) => {
    for (const message of messages) {
      const found = message && find(message)
      if (found) return found
    }
    return undefined
  }
  const callPath = inCalls(message => toolCallFilePath(message, id))
  const write = inCalls(message => findFileWriteCall(message, id))
  return toolResultMessageFiles(result, callPath, write, workspacePath)
}

/** Attaches the files of a history's tool results to the reply that follows them. */
export function attachToolResultFiles(
  messages: readonly ChatMessage[],
  workspacePath?: string,
): ChatMessage[] {
  const paths = new Map<string, string>()
  const writes = new Map<string, FileWriteCall>()
  const files: AttachedFile[] = []
  let lastResult: ChatMessage | undefined
  const takeFiles = () => files.splice(0)
  const attached = messages.flatMap((message): ChatMessage | ChatMessage[] => {
    if (isUserBoundary(message)) {
      return files.length > 0 ? [messageFor(takeFiles(), lastResult), message] : message
    }
    if (isToolResultRole(message.role)) {
      lastResult = message
      const id = message.toolCallId ?? ""
      const found = toolResultMessageFiles(message, paths.get(id), writes.get(id), workspacePath)
      for (const file of found) pushUnique(files, file)
    }
    if (message.role !== "assistant") return message
    collectToolCallFilePaths(message, paths)
    collectFileWriteCalls(message, writes)
    if (files.length === 0 || hasToolCalls(message)) return message
    const shown = extractMarkdownImageUrls(contentBlocksText(message.content))
    const waiting = takeFiles().filter(({ externalUrl }) => !externalUrl || !shown.includes(externalUrl))
    return withFiles(message, filterNewAttachments(message._attachedFiles, waiting))
  })
  return files.length > 0 ? [...attached, messageFor(files, lastResult)] : attached
}

/** Returns a message for the files of a turn that ended without a further reply. */
const messageFor = (files: AttachedFile[], result: ChatMessage | undefined): ChatMessage => ({
  role: "assistant",
  content: "",
  timestamp: result?.timestamp ?? Date.now() / 1000,
  id: `generated-result-${result?.toolCallId ?? Date.now()}`,
  _attachedFiles: files,
})
