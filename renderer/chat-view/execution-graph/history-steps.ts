import { extractTextSegments } from "../../chat-state/message-text/display-text.ts"
import { isInternalStepText } from "../../chat-state/message-text/internal-texts.ts"
import { messageFields } from "../../chat-state/message-text/message-content.ts"
import { type ExtractedToolCall, extractToolCalls } from "../../chat-state/message-text/tool-calls.ts"
import { isHiddenMessage } from "../../chat-state/message-text/visibility.ts"
import { finalReplyIndex, isAssistant } from "../../chat-state/turn-outcome.ts"
import type { ChatMessage, StreamingToolRecord } from "../../chat-state/types.ts"
import { groupStepBranches } from "./branches.ts"
import { type ExecutionStep, stepDetailText, upsertStep } from "./steps.ts"

interface HistorySources {
  /** The messages of one turn. */
  messages: readonly ChatMessage[]
  streamingMessage: unknown
  streamingTools: readonly StreamingToolRecord[]
  /** Set if the last text of the streaming message is shown as the reply itself, and so isn't a step. */
  omitLastStreamingMessageSegment?: boolean
}

/** Returns the steps of a turn, from its messages, and from the message and the tool calls that are streaming in. */
export function projectHistorySteps(sources: HistorySources): ExecutionStep[] {
  const { messages, streamingTools, omitLastStreamingMessageSegment: omitsLast = false } = sources
  const streaming = typeof sources.streamingMessage === "object" ? sources.streamingMessage : null
  const steps: ExecutionStep[] = []
  const add = (more: readonly ExecutionStep[]) => {
    for (const step of more) upsertStep(steps, step)
  }

  const reply = finalReplyIndex(messages, streaming)
  for (const [index, message] of messages.entries()) {
    if (!isAssistant(message)) continue
    const messageKey = message.id || String(index)
    if (!isHiddenMessage(message)) {
      const texts = extractTextSegments(message)
      add(messageSteps(index === reply ? texts.slice(0, -1) : texts, `history-message-${messageKey}`))
    }
    add(callSteps(extractToolCalls(message), `history-tool-${messageKey}`, "completed"))
  }

  const texts = extractTextSegments(streaming)
  add(messageSteps(omitsLast ? texts.slice(0, -1) : texts, "stream-message", !omitsLast))
  add(streamingTools.map(toolStep))
  const reportedTools = new Set(streamingTools.map(tool => tool.toolCallId || tool.id || tool.name))
  const isNew = ({ id, label }: ExecutionStep) => !reportedTools.has(id) && !reportedTools.has(label)
  add(callSteps(extractToolCalls(streaming), "stream-tool", "running").filter(isNew))
  return groupStepBranches(steps)
}

function messageSteps(texts: readonly string[], prefix: string, isGrowing = false): ExecutionStep[] {
  const details = texts.map(compactStepText).filter(text => text !== undefined && !isInternalStepText(text))
  return details.map((detail, index) => ({
    id: `${prefix}-${index}`,
    label: "Message",
    status: isGrowing && index === details.length - 1 ? "running" : "completed",
    kind: "message",
    detail,
    depth: 1,
  }))
}

const callSteps = (
  calls: readonly ExtractedToolCall[],
  prefix: string,
  status: ExecutionStep["status"],
): ExecutionStep[] =>
  calls.map(({ id, name, input }, index) => {
    const { url } = messageFields(input)
    return {
      id: id || `${prefix}:${name}:${index}`,
      label: name,
      status,
      kind: "tool",
      detail: compactStepText(stepDetailText(input)),
      depth: 1,
      ...(name === "web_fetch" && typeof url === "string" && { url }),
    }
  })

const toolStep = ({ toolCallId, id, name, status, summary }: StreamingToolRecord, index: number) =>
  ({
    id: toolCallId || id || `stream-status:${name}:${index}`,
    label: name,
    status,
    kind: "tool",
    detail: compactStepText(summary),
    depth: 1,
  }) satisfies ExecutionStep

/** Joins spaces and tabs to single spaces. Line breaks stay. */
const compactStepText = (text = ""): string | undefined => text.replace(/[ \t]+/g, " ").trim() || undefined
