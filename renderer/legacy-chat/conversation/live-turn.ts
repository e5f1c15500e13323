import { canBeContinued } from "../../chat-state/message-text/interrupted-replies.ts"
import { hasToolCalls } from "../../chat-state/message-text/tool-calls.ts"
import { promptOfRun } from "../../chat-state/turn/turn-messages.ts"
import { imageGenerationDelivered, isImageGenerationPending } from "../../chat-state/turn-images.ts"
import { hasFinalReplyAfterTools, isAssistant } from "../../chat-state/turn-outcome.ts"
import type { ChatState, RunRecord } from "../../chat-state/types.ts"
import { findRun } from "../../chat-view/runs.ts"
import { type ReplyStream, readStream } from "./reply-stream.ts"
import { hasToolActivity, isRunning, isRunToolRunning } from "./run-activity.ts"
import type { PageTurn } from "./split-turns.ts"

/** The state of the turn that is being answered, or was answered last. */
export interface LiveTurn {
  stream: ReplyStream
  /** The active run. */
  run: RunRecord | undefined
  /** The run whose status is shown with the steps: the active one or, in an idle chat, the latest one. */
  shownRun: RunRecord | null
  isRunToolRunning: boolean
  isImagePending: boolean
  isComplete: boolean
  /** Whether the agent is working on the turn. */
  isActive: boolean
  /** Whether the reply is complete, but the turn still counts as in progress. */
  isStale: boolean
}

/** The keys of turns for whose image the user no longer waits. The image still arrives. */
export const turnsNotAwaitingImage = new Set<string>()

export type LiveChat = Pick<
  ChatState,
  | "messages"
  | "hasMoreHistory"
  | "currentSessionKey"
  | "sending"
  | "pendingFinal"
  | "activeRunId"
  | "runError"
  | "runtimeRuns"
  | "streamingMessage"
  | "streamingTools"
>

/**
 * Returns the chat's latest run, or null if it answered another prompt: a queued prompt can end without a run of
 * its own.
 */
function lastRun(turn: PageTurn | undefined, { runtimeRuns, currentSessionKey, messages }: LiveChat) {
  const run = findRun(runtimeRuns, currentSessionKey, undefined)
  const prompt = run && promptOfRun(messages, run.runId)
  return prompt && prompt !== turn?.prompt ? null : run
}

export function readLiveTurn(turn: PageTurn | undefined, chat: LiveChat, now: number): LiveTurn {
  const { sending, pendingFinal, activeRunId, runError, runtimeRuns } = chat
  const replies = turn?.replies ?? []
  const stream = readStream(chat)
  const run = activeRunId === null ? undefined : runtimeRuns[activeRunId]
  const isIdle = !sending && activeRunId === null
  const hasRunningTool = isRunToolRunning(run)

  const isAwaited = turn !== undefined && !turnsNotAwaitingImage.has(turn.key)
  const isImagePending = isAwaited && isImageGenerationPending(replies, stream.tools, now)
  // A failed call doesn't count: the agent reads the reason, and continues.
  const isImageSettled = !isImagePending && imageGenerationDelivered(replies)
  const hasTools = hasToolActivity(run) || replies.some(one => isAssistant(one) && hasToolCalls(one))
  const last = replies.at(-1)
  const continuesLastReply = sending && last !== undefined && canBeContinued(last)
  const hasReply = !continuesLastReply && hasFinalReplyAfterTools(replies)
  const isWorking = stream.isToolRunning || stream.hasCalls
  const isReplyWhole = hasReply && !isImagePending && !isWorking && (hasTools || !sending)
  const isComplete = turn !== undefined && (isImageSettled || isReplyWhole)

  const isContinuing =
    sending ||
    pendingFinal ||
    isImagePending ||
    stream.hasContent ||
    (hasTools && !hasReply && activeRunId !== null)
  return {
    stream,
    run,
    shownRun: run ?? (isIdle ? lastRun(turn, chat) : null),
    isRunToolRunning: hasRunningTool,
    isImagePending,
    isComplete,
    isActive: !runError && (isRunning(run) || (!isComplete && isContinuing)),
    isStale: sending && isComplete && (isImageSettled || !(hasRunningTool || stream.isToolRunning)),
  }
}
