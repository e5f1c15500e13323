import { resolveToolFilePath, toolFilePath } from "../files/writing-tools.ts"
import { messageFields } from "./message-text/content.ts"
import { extractToolCalls } from "./message-text/tool-calls.ts"
import type { ChatMessage, FileBaseline } from "./types.ts"

/**
 * What stood in a file before the agent wrote it. The tool's answer tells it, since by the time that the page hears of
 * a call the file is written.
 */

/** Puts it beside the call, for the answers of tools are not shown. */
export function attachBaselines(
  messages: ChatMessage[],
  answers: readonly ChatMessage[] = messages,
): ChatMessage[] {
  const byCall = new Map(
    answers.flatMap(({ toolCallId, details }) => {
      const baseline = toolCallId && baselineIn(messageFields(details))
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

function baselineIn({ added, modified, before }: Record<string, unknown>): FileBaseline | undefined {
  if (typeof before === "string") return { status: "ok", content: before }
  if (added === 1) return { status: "missing" }
  return modified === 1 ? { status: "unavailable", reason: "It was too long, or no text" } : undefined
}

/** A file as it was before the turn with these messages. */
export const baselineOf = (
  turn: readonly ChatMessage[],
  path: string,
  workspacePath?: string,
): FileBaseline | undefined =>
  turn
    .flatMap(({ _baselines = [] }) => _baselines)
    .find(file => resolveToolFilePath(file.path, workspacePath) === path)?.baseline
