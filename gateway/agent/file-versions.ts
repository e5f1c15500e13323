import { realTarget } from "../config/real-target.ts"
import { shortenResult } from "../models/shorten-result.ts"
import { windowOf } from "../models/window.ts"
import type { ToolResultMessage } from "../protocol/messages.ts"
import type { SeenFiles } from "../tools/seen-files.ts"
import type { ActiveRun } from "./active-run.ts"
import { readConversation } from "./conversation.ts"

/**
 * The version in which the model last saw all of a file: by one reading, or because it wrote it. What it changed there
 * later is known as well. Empty when it has seen only a part. What a summary has replaced is not seen any more.
 */
export function knownVersion(run: ActiveRun, path: string): string | undefined {
  const file = realTarget(path)
  let latest: string | undefined
  let restOf: string | undefined
  for (const result of seenResults(run)) {
    const seen = (result.details?.seen as SeenFiles | undefined)?.[file]
    if (!seen) continue
    // Somebody else has changed it between the two calls.
    if (restOf && seen.version !== restOf) return seen.version
    latest ??= seen.version
    if (!seen.restOf && !isShortened(result, run)) return latest
    restOf = seen.restOf ?? seen.version
  }
  return latest && ""
}

/** The latest first. What was read by the same reply as the call at work came too late for it. */
function seenResults({ sessionKey }: ActiveRun): ToolResultMessage[] {
  const messages = readConversation(sessionKey)
  const reply = messages.findLastIndex(({ role }) => role === "assistant")
  const isSeen = (toolName: string, index: number) => index < reply || toolName !== "read"
  return messages
    .flatMap((message, index) =>
      message.role === "toolResult" && isSeen(message.toolName, index) ? [message] : [],
    )
    .reverse()
}

/** Of a long result a small model is sent only a part. */
function isShortened({ content }: ToolResultMessage, { model }: ActiveRun): boolean {
  const text = content.map(block => (block.type === "text" ? block.text : "")).join("\n")
  return model !== undefined && shortenResult(text, windowOf(model)) !== text.toWellFormed()
}
