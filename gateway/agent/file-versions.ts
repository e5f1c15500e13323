import { realTarget } from "../core/files/real-path.ts"
import { contextWindowOf } from "../models/context-window.ts"
import { shortenResult } from "../models/shorten-result.ts"
import { type ToolResultMessage, textIn } from "../protocol/messages.ts"
import type { SeenFiles } from "../tools/seen-files.ts"
import type { ActiveRun } from "./active-run.ts"
import { readConversation } from "./conversation.ts"

/**
 * Returns the version in which the model last knew the whole file, because one call showed or wrote all of it. Its own
 * later edits are included. Returns "" if it saw only a part, and undefined if it saw nothing since the last summary.
 * If somebody else changed the file between two of its calls, returns the version before that, even if the model never
 * saw the whole of it. But if it has read a part since then, returns "": reading a long file again shows no more.
 */
export function knownVersion(run: ActiveRun, path: string): string | undefined {
  const file = realTarget(path)
  let latest: string | undefined
  let neededVersion: string | undefined
  let hasReadSince = false
  // Goes back in time. A call that saw only a part needs an older one that left the rest in the same version.
  for (const result of seenResults(run)) {
    const seen = (result.details?.seen as SeenFiles | undefined)?.[file]
    if (!seen) continue
    // Somebody else changed the file between the two calls.
    if (neededVersion && seen.version !== neededVersion) return hasReadSince ? "" : seen.version
    latest ??= seen.version
    if (!seen.restOf && !isShortened(result, run)) return latest
    neededVersion = seen.restOf ?? seen.version
    hasReadSince ||= neededVersion === seen.version
  }
  return latest === undefined ? undefined : ""
}

/**
 * Returns the tool results that the model has seen, newest first. Leaves out what the current reply itself has read:
 * the model wrote its calls before it saw that.
 */
function seenResults({ sessionKey }: ActiveRun): ToolResultMessage[] {
  const messages = readConversation(sessionKey)
  const reply = messages.findLastIndex(({ role }) => role === "assistant")
  const isSeen = (toolName: string, index: number) => index < reply || !["read", "exec"].includes(toolName)
  return messages
    .flatMap((message, index) =>
      message.role === "toolResult" && isSeen(message.toolName, index) ? [message] : [],
    )
    .reverse()
}

/** Whether the model was sent only a part of a long result, because its context window is small. */
function isShortened({ content }: ToolResultMessage, { model }: ActiveRun): boolean {
  const text = textIn(content)
  return model !== undefined && shortenResult(text, contextWindowOf(model)) !== text.toWellFormed()
}
