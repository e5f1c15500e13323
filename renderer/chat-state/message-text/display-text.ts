import { stripMediaReferences } from "./media-references.ts"
import { blockTexts, type MessageFields, messageFields } from "./message-content.ts"
import { isImageGenerationFiller, isSilentReplyText, stripSilentReplyLines } from "./silent-replies.ts"
import { collapseTextSnapshots, incrementalTextSegments } from "./text-snapshots.ts"
import { cleanUserMessageText } from "./user-text.ts"

const cleanReplyText = (text: string) => stripSilentReplyLines(stripMediaReferences(text))

const textCache = new WeakMap<object, string>()

/**
 * Returns the text of a message that the user sees, or "" if there is none. Cached, since many callers need it.
 * Messages are never changed in place.
 */
export function extractMessageText(message: unknown): string {
  const fields = messageFields(message)
  const text = textCache.get(fields) ?? readText(fields)
  textCache.set(fields, text)
  return text
}

function readText({ role, content, text }: MessageFields): string {
  const source =
    typeof content === "string"
      ? content
      : Array.isArray(content)
        ? collapseTextSnapshots(blockTexts(content, "text")).join("\n\n")
        : typeof text === "string"
          ? text
          : ""
  if (!source.trim()) return ""
  if (role === "user") return cleanUserMessageText(source)
  return isSilentReplyText(source) || isImageGenerationFiller(source) ? "" : cleanReplyText(source)
}

/** Returns the text that the user sees, in pieces: one for each step of the message. */
export function extractTextSegments(message: unknown): string[] {
  const { role, content, text } = messageFields(message)
  const whole = typeof content === "string" ? content : text
  const segments = Array.isArray(content)
    ? incrementalTextSegments(blockTexts(content, "text"))
    : [typeof whole === "string" ? whole.trim() : ""]
  return segments.map(role === "user" ? cleanUserMessageText : cleanReplyText).filter(Boolean)
}
