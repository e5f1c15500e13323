import { fileUrlToPath } from "../../core/file-urls.ts"
import { resolveToolFilePath } from "../../files/writing-tools.ts"
import { isToolOnlyMessage } from "../history/turn-predicates.ts"
import { contentBlocks, contentBlocksText } from "../message-text/message-content.ts"
import { cleanUserMessageText } from "../message-text/user-text.ts"
import type { AttachedFile, ChatMessage } from "../types.ts"
import { attachedFileFromRef, externalAttachment, filterNewAttachments } from "./attached-files.ts"
import { imageBlocksToAttachments } from "./image-blocks.ts"
import { extractMarkdownImageRefs, extractMarkdownImageUrls } from "./markdown-images.ts"
import { extractMediaAttachedMarkers } from "./media-markers.ts"
import { mimeTypeFromPath } from "./mime-types.ts"
import { extractFileUrls, extractLocalFileRefs } from "./path-scanners.ts"
import { withFiles } from "./tool-paths.ts"

/** Messages. How far before a reply its prompt is searched for. */
const maxDistance = 5

/** Attaches the files that a message's text names. */
export const attachMessageRefFiles = (
  messages: readonly ChatMessage[],
  workspacePath?: string,
): ChatMessage[] =>
  messages.map((message, index) => {
    const { role } = message
    if (role !== "user" && role !== "assistant") return message
    const files = markedFiles(message)
    if (role === "assistant" && !isToolOnlyMessage(message)) {
      const prompt = messages
        .slice(Math.max(0, index - maxDistance), index)
        .findLast(earlier => earlier.role === "user")
      files.push(...namedFiles(message, workspacePath), ...(prompt ? filesMentionedByUser(prompt) : []))
    }
    return withFiles(message, filterNewAttachments(message._attachedFiles, files))
  })

function markedFiles({ role, content, files }: ChatMessage): AttachedFile[] {
  const marked = extractMediaAttachedMarkers(contentBlocksText(content)).map(ref => attachedFileFromRef(ref))
  if (role === "user") return marked.length > 0 ? marked : contentBlocks(files).flatMap(sentFile)
  return [...marked, ...imageBlocksToAttachments(content).filter(({ gatewayUrl }) => gatewayUrl)]
}

/** Returns a file that was attached on the ACP chat page. There, the text doesn't name images. */
function sentFile({ uri, mimeType, fileName }: Record<string, unknown>): AttachedFile | [] {
  if (typeof uri !== "string" || !uri) return []
  const filePath = fileUrlToPath(uri) ?? uri
  const file = attachedFileFromRef({
    filePath,
    mimeType: typeof mimeType === "string" ? mimeType : mimeTypeFromPath(filePath),
  })
  return typeof fileName === "string" && fileName ? { ...file, fileName } : file
}

function namedFiles({ content }: ChatMessage, workspacePath?: string): AttachedFile[] {
  const text = contentBlocksText(content)
  const shown = extractMarkdownImageUrls(text)
  return [
    ...extractLocalFileRefs(text).map(ref => attachedFileFromRef(ref)),
    ...extractFileUrls(text)
      .filter(({ externalUrl }) => !shown.includes(externalUrl))
      .map(url => externalAttachment(url, "message-ref")),
    ...extractMarkdownImageRefs(text).flatMap(image =>
      "filePath" in image
        ? attachedFileFromRef({ ...image, filePath: resolveToolFilePath(image.filePath, workspacePath) })
        : [],
    ),
  ]
}

/** Returns the files that the user mentioned in the text. Attached ones appear with the prompt. */
const filesMentionedByUser = ({ content }: ChatMessage): AttachedFile[] =>
  extractLocalFileRefs(cleanUserMessageText(contentBlocksText(content))).map(ref => attachedFileFromRef(ref))
