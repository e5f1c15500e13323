/**
 * The baseline of a file is its content before the agent wrote it. It comes from the tool's result: when the page
 * learns of a call, the file is already written.
 */

import { resolveToolFilePath, toolFilePath } from "../files/writing-tools.ts"
import { messageFields } from "./message-text/message-content.ts"
import { extractToolCalls } from "./message-text/tool-calls.ts"
import type { ChatMessage, FileBaseline } from "./types.ts"

/** Stores the baselines in the messages that contain the tool calls, since the page hides tool results. */
export function attachBaselines(
  messages: ChatMessage[],
  toolResults: readonly ChatMessage[] = messages,
): ChatMessage[] {
  const byCall = new Map(
    toolResults.flatMap(({ toolCallId, details }) => {
      const baseline = toolCallId && baselineFromResult(messageFields(details))
      return baseline ? [[toolCallId, baseline]] : []
    }),
  )
  if (byCall.size === 0) return messages
  return messages.map(message => {
    const found = extractToolCalls(message).flatMap(({ id, input }) => {
      const path = toolFilePath(messageFields(input))
      const baseline = byCall.get(id)
      return path && baseline ? [{ path, baseline }] : []
    })
    return found.length ? { ...message, _baselines: [...(message._baselines ?? []), ...found] } : message
  })
}

function baselineFromResult({ added, modified, before }: Record<string, unknown>): FileBaseline | undefined {
  if (typeof before === "string") return { status: "ok", content: before }
  if (added === 1) return { status: "missing" }
  return modified === 1 ? { status: "unavailable", reason: "It was too long, or no text" } : undefined
}

/** Returns a file as it was before the turn with these messages. */
export const baselineOf = (
  turn: readonly ChatMessage[],
  path: string,
  workspacePath?: string,
): FileBaseline | undefined =>
  turn
    .flatMap(({ _baselines = [] }) => _baselines)
    .find(file => resolveToolFilePath(file.path, workspacePath) === path)?.baseline
