/**
 * Events can get lost. So while a turn is in progress, this polls its history and, after a long time without progress,
 * asks the gateway whether it is still working.
 */

import i18next from "i18next"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { chatStore, getChat, setChat } from "../chat-store.ts"
import { loadHistory, ownsMessages } from "../history/load-history.ts"
import { hasAssistantProgress, hasVisibleContent } from "../history/turn-predicates.ts"
import { extractThinkingText } from "../message-text/message-content.ts"
import { hasToolCalls } from "../message-text/tool-calls.ts"
import { refreshAdmissions } from "../runs/handle-admission.ts"
import type { ChatState, RunState } from "../types.ts"
import { msSinceProgress, noteProgress } from "./progress.ts"
import { messagesOfRun } from "./turn-messages.ts"

// The pauses before the history is loaded, and before the progress is checked: first, then each time.
const firstLoadMs = 3000
const nextLoadMs = 4000
const firstCheckMs = 30_000
const nextCheckMs = 10_000

/** A gateway that has just connected may still be loading models and tools. */
const freshConnectionMs = 90_000
/** Replaces both timeouts below on such a connection. */
const longTimeoutMs = 300_000
/** After this time without progress, the page shows an error. */
const noResponseMs = 120_000
/** After this time without progress, the page asks the gateway for the state of the run. */
const staleProgressMs = 130_000

let polledTurn: string | null = null
let stopPolling = () => {}

export const pollTurns = () => chatStore.subscribe(restartPolling)

function restartPolling({ sending, activeRunId, currentSessionKey }: ChatState): void {
  const turn = sending && ownsMessages() ? `${currentSessionKey}|${activeRunId}` : null
  if (turn === polledTurn) return
  polledTurn = turn
  stopPolling()
  if (!turn) return
  noteProgress()
  const stopLoading = repeat(loadWhileQuiet, { first: firstLoadMs, next: nextLoadMs })
  const stopChecking = repeat(checkProgress, { first: firstCheckMs, next: nextCheckMs })
  stopPolling = () => {
    stopLoading()
    stopChecking()
  }
}

/** Returns a function that ends the repetition. */
function repeat(
  work: () => Promise<unknown> | undefined,
  pauses: { first: number; next: number },
): () => void {
  let isOver = false
  const run = async () => {
    try {
      await work()
    } catch (error) {
      console.warn("A turn could not be polled:", error)
    }
    if (!isOver) timer = setTimeout(run, pauses.next)
  }
  let timer = setTimeout(run, pauses.first)
  return () => {
    isOver = true
    clearTimeout(timer)
  }
}

/** Whether the reply in progress has any content yet. */
const hasStreamingContent = ({ streamingMessage: message, streamingText, streamingTools }: RunState) =>
  streamingText.trim() !== "" ||
  streamingTools.length > 0 ||
  (message !== null &&
    (hasVisibleContent(message) || hasToolCalls(message) || extractThinkingText(message) !== null))

function loadWhileQuiet() {
  const isStreaming = hasStreamingContent(getChat()) && msSinceProgress() < nextLoadMs
  return isStreaming ? undefined : loadHistory(true)
}

function checkProgress(): Promise<unknown> | undefined {
  const chat = getChat()
  const { activeRunId, currentSessionKey, currentAgentId } = chat
  if (hasStreamingContent(chat) || !activeRunId) return
  if (hasAssistantProgress(messagesOfRun(chat.messages, activeRunId))) {
    if (chat.error || chat.runError) setChat({ error: null, runError: null })
  } else if (msSinceProgress() >= extendedTimeout(noResponseMs) && !chat.runError) {
    setChat({ runError: i18next.t("chat:runError.noResponse") })
  }
  if (msSinceProgress() < extendedTimeout(staleProgressMs)) return
  return Promise.all([refreshAdmissions(currentSessionKey, currentAgentId), loadHistory(true)])
}

function extendedTimeout(usual: number): number {
  const { admissions, activeRunId, lastUserMessageAt } = getChat()
  const { connectedAt } = useGatewayStore.getState().status
  const isAccepted = Object.values(admissions).some(({ runId }) => runId === activeRunId)
  const isFresh = connectedAt !== undefined && (lastUserMessageAt ?? 0) - connectedAt < freshConnectionMs
  return isAccepted && isFresh ? longTimeoutMs : usual
}
