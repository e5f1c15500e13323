import { extractMessageText } from "../../chat-state/message-text/display-text.ts"
import { isInternalStepText } from "../../chat-state/message-text/internal-texts.ts"
import { stripLeadingStepTexts } from "../../chat-state/message-text/leading-steps.ts"
import { extractThinkingText } from "../../chat-state/message-text/message-content.ts"
import { isSilentReplyText } from "../../chat-state/message-text/silent-replies.ts"
import { hasToolCalls } from "../../chat-state/message-text/tool-calls.ts"
import { finalReplyIndex, isAssistant } from "../../chat-state/turn-outcome.ts"
import type { ChatMessage, RunRecord } from "../../chat-state/types.ts"
import { projectHistorySteps } from "../../chat-view/execution-graph/history-steps.ts"
import { projectRunEventSteps } from "../../chat-view/execution-graph/run-event-steps.ts"
import { type ExecutionStep, topStep } from "../../chat-view/execution-graph/steps.ts"
import { type ChildTranscripts, childSteps } from "./child-runs.ts"
import type { LiveTurn } from "./live-turn.ts"
import { hasToolActivity, isRunning } from "./run-activity.ts"
import type { PageTurn } from "./split-turns.ts"

/** The steps that led to a turn's final reply, as the turn shows them. */
export interface RunGroup {
  steps: readonly ExecutionStep[]
  isActive: boolean
  /** The final reply. Null while it is being written. */
  reply: ChatMessage | null
  /** The part of the growing reply that the steps don't show already. Null if no reply is growing. */
  streamingReplyText: string | null
  suppressThinking: boolean
  run: RunRecord | null
}

export interface GroupOfTurn {
  group?: RunGroup
  /** Messages whose texts are shown among the steps. */
  shownInSteps: ReadonlySet<ChatMessage>
}

const noMessages: ReadonlySet<ChatMessage> = new Set()

const visibleGraphSteps = (steps: readonly ExecutionStep[]): ExecutionStep[] =>
  steps.filter(
    ({ kind, detail = "" }) => kind !== "thinking" && !(kind === "message" && isInternalStepText(detail)),
  )

const messageStepTexts = (steps: readonly ExecutionStep[]): string[] =>
  steps.flatMap(({ kind, parentId, detail }) =>
    kind === "message" && parentId === topStep && detail ? [detail] : [],
  )

/**
 * Returns the steps that led to a turn's reply, if there is anything to show of them. `live` is only for the current
 * turn. `lastSteps` are the steps that the turn showed before.
 */
export function groupOfTurn(
  turn: PageTurn,
  live: LiveTurn | undefined,
  transcripts: ChildTranscripts,
  lastSteps: readonly ExecutionStep[] | undefined,
): GroupOfTurn {
  const { replies } = turn
  const { stream, run, isActive = false, shownRun = null } = live ?? {}
  // A run reports its first tool call a moment after the message that makes it.
  const isCallComing = isRunning(run) && replies.findIndex(hasToolCalls) === replies.length - 1
  const hasRunSteps = hasToolActivity(run) || (isCallComing && replies.length > 0)

  const stepsOf = (omitsReply: boolean) =>
    visibleGraphSteps(
      hasRunSteps
        ? projectRunEventSteps(run)
        : [
            ...projectHistorySteps({
              messages: [...turn.leading, ...replies],
              streamingMessage: isActive ? stream?.message : null,
              streamingTools: (isActive && stream?.tools) || [],
              omitLastStreamingMessageSegment: isActive && omitsReply,
            }),
            ...childSteps(replies, transcripts),
          ],
    )

  const isSpeaking = isActive && stream !== undefined && (stream.hasText || stream.hasImages)
  const isReplying = isSpeaking && !stream.hasCalls && !stream.isToolRunning && !live?.isRunToolRunning
  let steps = stepsOf(isReplying)
  let streamingReplyText: string | null = null
  if (isReplying) {
    const text = stripLeadingStepTexts(stream.text, messageStepTexts(steps))
    if (text.trim() && !isSilentReplyText(text)) streamingReplyText = text
    else if (stream.hasImages) streamingReplyText = ""
    else steps = stepsOf(false)
  }

  const isWriting = isActive && (stream?.hasContent === true || streamingReplyText !== null)
  const reply = replies[finalReplyIndex(replies, isWriting)] ?? null
  const group: RunGroup = {
    steps,
    isActive,
    reply,
    streamingReplyText,
    suppressThinking:
      streamingReplyText === null && (isSpeaking || (isActive && stream?.hasThinking === true)),
    run: shownRun,
  }
  // A run reports only its tools. So the agent's texts between them stay in rows of their own.
  if (steps.length > 0)
    return { group, shownInSteps: hasRunSteps ? noMessages : textsAmongSteps(replies, reply) }

  if (isActive && streamingReplyText === null) {
    const hasReplied = !isWriting && reply !== null
    return { group: hasReplied ? undefined : group, shownInSteps: noMessages }
  }
  if (lastSteps) {
    const kept = lastSteps.filter(({ kind, id }) => kind !== "message" || !id.startsWith("stream-message"))
    return { group: { ...group, steps: visibleGraphSteps(kept), isActive: false }, shownInSteps: noMessages }
  }
  return { group: shownRun ? group : undefined, shownInSteps: noMessages }
}

const textsAmongSteps = (
  replies: readonly ChatMessage[],
  reply: ChatMessage | null,
): ReadonlySet<ChatMessage> =>
  new Set(
    replies.filter(
      message =>
        message !== reply &&
        isAssistant(message) &&
        Boolean(extractMessageText(message) || extractThinkingText(message)),
    ),
  )

const firstWord = (text = "") => /\S+/.exec(text)?.[0]

/** Returns the text to show for a reply, or undefined if that is the message's own text. */
export function replyTextOverride(message: ChatMessage, group: RunGroup | undefined): string | undefined {
  if (message._displayTextSnapshot !== undefined) return message._displayTextSnapshot
  if (message !== group?.reply || !isAssistant(message)) return undefined
  const text = extractMessageText(message)
  const stepTexts = messageStepTexts(group.steps)
  // Saves work: most replies don't repeat the steps' texts.
  if (firstWord(text) !== firstWord(stepTexts[0])) return undefined
  const own = stripLeadingStepTexts(text, stepTexts)
  return own === text ? undefined : own
}
