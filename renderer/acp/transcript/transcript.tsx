import { type Ref, type RefObject, useEffect, useImperativeHandle, useMemo, useRef } from "react"
import { Virtualizer, type VirtualizerHandle } from "virtua"
import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import type { ChatAdmission } from "../../../common/chat-admission.ts"
import type { RunRecord } from "../../chat-state/types.ts"
import type { PromptDelivery, TurnTiming } from "../session/types.ts"
import type { AcpFileActivity } from "../timeline/file-activity/types.ts"
import { groupTimelineTurns } from "../timeline/turns.ts"
import type { AcpTimeline } from "../timeline/types.ts"
import { FoldScope, noteFinishedTools } from "./folds.ts"
import { noteHover } from "./hovered-turn.ts"
import { findRecoveringGroup, recoveryText } from "./recovery-place.ts"
import { TranscriptRowView } from "./row-view.tsx"
import { buildRows } from "./rows.ts"
import { type TranscriptActions, TranscriptContext } from "./transcript-context.ts"
import { useGroupFolds } from "./use-group-folds.ts"
import { useKeptRows } from "./use-kept-rows.ts"
import { ScrolledElement } from "./use-steady-text.ts"

export interface TranscriptHandle {
  scrollToItem(itemId: string): void
}

export interface TranscriptProps {
  snapshot: AcpTimeline
  turnTimingsByUserMessageId?: Readonly<Record<string, TurnTiming>>
  promptDeliveries?: Readonly<Record<string, PromptDelivery>>
  recovery?: AcpRunRecoveryEnvelope | null
  /** The run that is going on, else the last one. */
  runtimeState?: RunRecord | null
  admission?: ChatAdmission | null
  fileActivity?: AcpFileActivity
  actions: TranscriptActions
  /** What the transcript scrolls in, and the height of what stands above it there. */
  scrollRef: RefObject<HTMLElement | null>
  startMargin: number
  ref?: Ref<TranscriptHandle>
}

/** Of a row that was never drawn. With a smaller guess, a jump would draw more rows than fit into the view. */
const likelyHeight = 100

const noTimings = {}
const noDeliveries = {}

/** Everything that was said and done in a chat. Only the rows near the view are in the page. */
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

  const list = useRef<VirtualizerHandle>(null)
  const newestRows = useRef(rows)
  newestRows.current = rows
  useImperativeHandle(ref, () => ({
    scrollToItem(itemId) {
      const index = newestRows.current.findIndex(row => row.key === itemId)
      const { current: view } = list
      if (!view || index < 0) return
      // A smooth way draws all that lies between, which can be thousands of rows.
      const distance = Math.abs(view.getItemOffset(index) - view.scrollOffset)
      view.scrollToIndex(index, { align: "start", smooth: distance < 3 * view.viewportSize })
    },
  }))

  return (
    <FoldScope value={sessionId}>
      <TranscriptContext value={actions}>
        <ScrolledElement value={scrollRef}>
          <div
            data-testid="acp-chat-timeline"
            onPointerOver={event => noteHover(event.target)}
            onPointerLeave={() => noteHover(null)}
          >
            <Virtualizer
              ref={list}
              data={rows}
              scrollRef={scrollRef}
              startMargin={startMargin}
              bufferSize={200}
              itemSize={likelyHeight}
              keepMounted={useKeptRows(rows)}
            >
              {row => <TranscriptRowView key={row.key} row={row} />}
            </Virtualizer>
          </div>
        </ScrolledElement>
      </TranscriptContext>
    </FoldScope>
  )
}
