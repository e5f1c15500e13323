import type { LiveTurn } from "./live-turn.ts"
import { messageRows, replyKey } from "./message-rows.ts"
import { type Indicator, type KeyedContent, type MessageContent, noteRows } from "./row-content.ts"
import type { RunGroup } from "./run-group.ts"
import type { PageTurn } from "./split-turns.ts"

interface WaitingState {
  sending: boolean
  pendingFinal: boolean
  isBusy: boolean
  /** Seconds. When the reply began. */
  startedAt: number
}

/** Returns the rows below the current turn's messages: the growing reply, an indicator, or both. */
export function liveRows(
  turn: PageTurn | undefined,
  group: RunGroup | undefined,
  live: LiveTurn,
  { sending, pendingFinal, isBusy, startedAt }: WaitingState,
): KeyedContent[] {
  const { stream } = live
  const rows: KeyedContent[] = []
  const isActive = group?.isActive ?? false
  const replyText = group?.streamingReplyText ?? undefined
  const isPlainText = stream.hasText && !stream.hasCalls && !stream.isToolRunning && !live.isRunToolRunning
  const hasStream =
    sending && (stream.hasText || stream.hasCalls || stream.hasImages || stream.tools.length > 0)
  if (hasStream && (replyText !== undefined || !isActive || isPlainText)) {
    const message = { role: "assistant", content: stream.text, ...stream.message, timestamp: startedAt }
    const content: MessageContent = {
      kind: "message",
      message,
      text: replyText ?? stream.text,
      isInTurn: isActive || turn !== undefined,
      isStreaming: true,
      tools: replyText === undefined && !isActive ? stream.tools : undefined,
    }
    const id = stream.message?.id
    const isThere = turn?.replies.some(reply => reply.id === id)
    if (!isThere) rows.push(...noteRows(message))
    rows.push(...messageRows(isThere ? "stream" : replyKey(id), content))
  }
  // The steps themselves show that the agent is working.
  const hasActiveGraph = isActive && (group?.steps.length ?? 0) > 0
  const show = (indicator: Indicator) => rows.push(["indicator", { kind: "indicator", indicator }])
  if (live.isImagePending) show("image")
  else if (isBusy && !hasActiveGraph && pendingFinal && !hasStream) show("activity")
  else if (isBusy && !hasActiveGraph && !pendingFinal && rows.length === 0) show("typing")
  return rows
}
