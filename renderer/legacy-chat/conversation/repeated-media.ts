import { extractMediaUrls } from "../../chat-state/files/file-urls.ts"
import { isAddedMedia } from "../../chat-state/history/turn-predicates.ts"
import { extractMessageText } from "../../chat-state/message-text/display-text.ts"
import { contentBlocks, messageRawText, nonEmptyText } from "../../chat-state/message-text/message-content.ts"
import { isAssistant } from "../../chat-state/turn-outcome.ts"
import type { ChatMessage } from "../../chat-state/types.ts"

const isWebUrl = (url: unknown): url is string => typeof url === "string" && url.startsWith("http")

function bareImageUrls(message: ChatMessage): string[] {
  if (!isAssistant(message) || extractMessageText(message)) return []
  return (message._attachedFiles ?? [])
    .filter(({ mimeType }) => mimeType.startsWith("image/"))
    .flatMap(({ externalUrl, preview }) => [externalUrl ?? preview].filter(isWebUrl))
}

/** Returns the name at the end of a URL or path. */
const mediaName = (url: string) => url.split(/[?#]/, 1)[0]!.split(/[\\/]/).at(-1)!.trim().toLowerCase()

function namesInText(message: ChatMessage): Set<string> {
  const text = messageRawText(message)
  const references = [...text.matchAll(/\bMEDIA:([^\s"'()<>\]]+)/gi)].map(([, path]) => path!)
  return new Set([...extractMediaUrls(text), ...references].map(mediaName).filter(Boolean))
}

/** Returns the names of the media if the gateway added this message to deliver a reply's media, and otherwise none. */
function addedMediaNames(message: ChatMessage): string[] {
  if (!isAddedMedia(message)) return []
  const { content, _attachedFiles: files = [] } = message
  const blocks = contentBlocks(content)
    .filter(({ type, url }) => type === "image" || type === "video" || nonEmptyText(url))
    .map(({ alt, url, openUrl }) => nonEmptyText(alt) ?? nonEmptyText(url) ?? nonEmptyText(openUrl))
  const attached = files
    .filter(({ source }) => source === "gateway-media")
    .map(({ fileName, gatewayUrl, filePath }) => fileName || gatewayUrl || filePath)
  return [...new Set([...blocks, ...attached].map(name => mediaName(name ?? "")).filter(Boolean))]
}

/** Whether another message of the same turn shows this message's media as well. `messages` are those of the turn. */
export function isRepeatedMedia(messages: readonly ChatMessage[], index: number): boolean {
  const message = messages[index]!
  const urls = bareImageUrls(message)
  if (urls.length > 0) {
    const next = messages
      .slice(index + 1)
      .map(one => (isAssistant(one) ? extractMediaUrls(extractMessageText(one)) : new Set()))
      .find(({ size }) => size > 0)
    if (next && urls.every(url => next.has(url))) return true
  }
  const names = addedMediaNames(message)
  return (
    names.length > 0 &&
    messages.slice(0, index).some(one => {
      const known = isAssistant(one) && namesInText(one)
      return known && names.every(name => known.has(name))
    })
  )
}
