import { errorMessage } from "../../../core/errors.ts"
import { getChat, setChat } from "../../chat-store.ts"
import { isSessionRemoved, nextOperation } from "../../sessions/session-tracking.ts"
import { refreshSessionSummaries } from "../../sessions/transcript-summaries.ts"
import { outboxRead } from "../../turn/send/message-outbox.ts"
import type { ChatMessage } from "../../types.ts"
import { applyHistory } from "../merge/apply-history.ts"
import { showPendingMessages } from "../merge/pending-messages.ts"
import { classifyHistoryError } from "./error-kinds.ts"
import { fetchHistory } from "./fetch-history.ts"
import { historyLoadingTimeout, historyPageSize } from "./load-rules.ts"
import { claimHistoryOperation, isCurrentLoad, loadMemory, noteLoaded, wasLoaded } from "./load-state.ts"
import { localHistoryFallback } from "./read-stored-messages.ts"

/** A quiet load that follows another one sooner is skipped. */
const throttleMs = 800
/** If the first load takes longer, it shows the transcript on disk meanwhile. */
const earlyFallbackMs = 1500

const { running, endedAt, forced } = loadMemory

/** Loads the open chat from the gateway or, failing that, from disk. */
export async function loadGatewayHistory(quiet = false): Promise<void> {
  const { currentSessionKey: key, messages } = getChat()
  if (isSessionRemoved(key)) return
  const isForced = forced.delete(key)
  const showsLoading = !quiet && messages.length === 0
  const pendingLoad = running.get(key)
  if (pendingLoad) {
    if (showsLoading) setChat({ loading: true })
    await pendingLoad
    if (!isForced || getChat().currentSessionKey !== key) return
    const next = running.get(key)
    if (next) return next
  }
  if (quiet && !isForced && Date.now() - (endedAt.get(key) ?? 0) < throttleMs) return

  const load = loadNow(key, { isCold: !quiet && !wasLoaded(key), showsLoading }).finally(() => {
    if (running.get(key) !== load) return
    running.delete(key)
    endedAt.set(key, Date.now())
  })
  running.set(key, load)
  await load
}

interface Load {
  key: string
  operation: number
  /**
   * Whether this is the chat's first load on this connection to the gateway, which may still be starting. Never set for
   * a quiet load.
   */
  isCold: boolean
  hasResponse?: boolean
  /** Whether the transcript on disk is already shown, since the gateway is slow to respond. */
  hasFallback?: boolean
}

async function loadNow(key: string, options: { isCold: boolean; showsLoading: boolean }): Promise<void> {
  const { isCold, showsLoading } = options
  const load: Load = { key, operation: nextOperation(), isCold }
  const hideLoading = () => {
    if (getChat().currentSessionKey === key && getChat().loading) setChat({ loading: false })
  }
  if (showsLoading) setChat({ loading: true, error: null, runError: null })
  const timers = showsLoading ? [setTimeout(hideLoading, historyLoadingTimeout(isCold))] : []
  if (showsLoading && isCold) timers.push(setTimeout(showTranscriptMeanwhile, earlyFallbackMs, load))
  try {
    await outboxRead
    const { messages, thinkingLevel } = await fetchHistory(load)
    load.hasResponse = true
    if (messages.length > 0) show(load, messages, thinkingLevel)
    // The gateway may have missed existing messages.
    else if (!load.hasFallback) await showTranscript(load, { isEmptyKnown: true })
  } catch (error) {
    if (!(await showTranscript(load)) && !load.hasFallback && isCurrentLoad(key, load.operation)) {
      const isLate = isCold && classifyHistoryError(error) === "timeout"
      if (showsLoading && !isLate) setChat({ error: errorMessage(error) || "Failed to load chat history" })
      console.warn("Failed to load chat history:", error)
    }
  } finally {
    for (const timer of timers) clearTimeout(timer)
    showPendingMessages(key)
    hideLoading()
  }
}

function show(
  { key, operation, isCold }: Load,
  messages: ChatMessage[],
  thinkingLevel?: string | null,
): boolean {
  if (!claimHistoryOperation(key, operation)) return false
  applyHistory({ messages, thinkingLevel, hasMore: messages.length >= historyPageSize })
  noteLoaded(key)
  if (isCold) refreshSessionSummaries().catch(console.warn)
  return true
}

/** Shows the transcript on disk. An empty one only counts if the gateway has no messages either. */
async function showTranscript(load: Load, { isEmptyKnown = false } = {}): Promise<boolean> {
  try {
    const messages = await localHistoryFallback(load.key, historyPageSize)
    return (messages.length > 0 || isEmptyKnown) && show(load, messages, getChat().thinkingLevel)
  } catch (error) {
    // A chat without messages has no transcript.
    if (!isEmptyKnown) console.warn("[chat.history] transcript fallback failed:", error)
    return false
  }
}

function showTranscriptMeanwhile(load: Load): void {
  localHistoryFallback(load.key, historyPageSize)
    .then(messages => {
      if (messages.length > 0 && !load.hasResponse) load.hasFallback = show(load, messages)
    })
    .finally(() => showPendingMessages(load.key))
    .catch(error => console.debug("The transcript could not be shown meanwhile:", error))
}
