import { type Ref, type RefObject, useEffect, useMemo } from "react"
import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import type { ChatAdmission } from "../../../common/chat-admission.ts"
import type { RunRecord } from "../../chat-state/types.ts"
import { type RowsHandle, VirtualRows } from "../../chat-view/transcript/virtual-rows.tsx"
import type { PromptDelivery, TurnTiming } from "../session/types.ts"
import type { AcpFileActivity } from "../timeline/file-activity/types.ts"
import { groupTimelineTurns } from "../timeline/group-turns.ts"
import type { AcpTimeline } from "../timeline/types.ts"
import { FoldScope, noteFinishedTools } from "./folds.ts"
import { noteHover } from "./hovered-turn.ts"
import { findRecoveringGroup, recoveryText } from "./recovery-text.ts"
import { TranscriptRowView } from "./row-view.tsx"
import { buildRows } from "./rows.ts"
import { type TranscriptActions, TranscriptContext } from "./transcript-context.ts"
import { useAnnouncedQuestion } from "./use-announced-question.ts"
import { useGroupFolds } from "./use-group-folds.ts"

export interface TranscriptProps {
  snapshot: AcpTimeline
  turnTimingsByUserMessageId?: Readonly<Record<string, TurnTiming>>
  promptDeliveries?: Readonly<Record<string, PromptDelivery>>
  recovery?: AcpRunRecoveryEnvelope | null
  /** The run that is being recovered, or else the latest one. */
  runtimeState?: RunRecord | null
  admission?: ChatAdmission | null
  fileActivity?: AcpFileActivity
  actions: TranscriptActions
  /** The scrolled element that contains the transcript, and the height of what is above the transcript in it. */
  scrollRef: RefObject<HTMLElement | null>
  startMargin: number
  /** Scrolls to a row by its key. For a prompt, the key is the id of its item. */
  ref?: Ref<RowsHandle>
}

const noTimings = {}
const noDeliveries = {}

/** The transcript of a chat. Only the rows near the view are in the document. */
export function AcpTranscript({
  snapshot,
  turnTimingsByUserMessageId: timings = noTimings,
  promptDeliveries: deliveries = noDeliveries,
  recovery,
  runtimeState,
  admission,
  fileActivity,
  actions,
  scrollRef,
  startMargin,
  ref,
}: TranscriptProps) {
  const { sessionId } = snapshot
  const isGroupFolded = useGroupFolds(sessionId)
  const groups = useMemo(() => groupTimelineTurns(snapshot), [snapshot])
  useAnnouncedQuestion(groups.findLast(group => group.kind === "assistant-turn")?.items)
  const rows = useMemo(() => {
    const text = recoveryText(recovery)
    const recovering = findRecoveringGroup(groups, recovery)
    const lastTurn = groups.findLast(({ kind }) => kind === "assistant-turn")
    const runGroup = recovery ? recovering : lastTurn
    return buildRows({
      groups,
      timings,
      deliveries,
      isGroupFolded,
      recovery: text && recovering ? { groupId: recovering.id, text } : undefined,
      run: runtimeState && runGroup ? { groupId: runGroup.id, record: runtimeState } : undefined,
      admission: admission ?? undefined,
      changedFiles: fileActivity?.turnSummariesByTurnId,
    })
  }, [groups, timings, deliveries, isGroupFolded, recovery, runtimeState, admission, fileActivity])

  const lastGroup = groups.at(-1)
  useEffect(() => {
    if (lastGroup?.kind === "assistant-turn") noteFinishedTools(sessionId, lastGroup.items)
  }, [sessionId, lastGroup])

  return (
    <FoldScope value={sessionId}>
      <TranscriptContext value={actions}>
        <div
          data-testid="acp-chat-timeline"
          onPointerOver={event => noteHover(event.target)}
          onPointerLeave={() => noteHover(null)}
        >
          <VirtualRows ref={ref} rows={rows} scrollRef={scrollRef} startMargin={startMargin}>
            {row => <TranscriptRowView key={row.key} row={row} />}
          </VirtualRows>
        </div>
      </TranscriptContext>
    </FoldScope>
  )
}
