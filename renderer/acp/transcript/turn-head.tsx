import { useMemo } from "react"
import { useTranslation } from "react-i18next"
import { ExecutionGraph } from "../../chat-view/execution-graph/execution-graph.tsx"
import { admissionText } from "./admission-text.ts"
import { useOpenWish } from "./folds.ts"
import type { RowOf } from "./rows.ts"
import { useTranscriptActions } from "./transcript-context.ts"
import { projectTurnSteps } from "./turn-steps.ts"

type Head = RowOf<"turn-head">

/** What the agent did on the way to its answer is worth a line; an answer alone is not. */
const hasGraph = ({ turn, run }: Head) =>
  run !== undefined ||
  turn.items.some(({ kind }) => kind === "tool-call" || kind === "thought" || kind === "plan")

export const hasHead = (head: Head) => head.admission !== undefined || hasGraph(head)

export function TurnHead({ row }: { row: Head }) {
  const { t } = useTranslation("chat")
  const { admission } = row
  return (
    <div className="flex flex-col gap-[12px]">
      {hasGraph(row) && <TurnGraph row={row} />}
      {admission && (
        <p role="status" data-testid="chat-admission-state" className="text-[12px] text-muted">
          {admissionText(admission, t)}
        </p>
      )}
    </div>
  )
}

function TurnGraph({ row: { turn, timing, run } }: { row: Head }) {
  const { agentLabel, onOpenEvidence } = useTranscriptActions()
  const [wish, setOpen] = useOpenWish(turn.id)
  const isRunning = timing?.status === "running"
  const steps = useMemo(() => projectTurnSteps(turn.items, timing), [turn.items, timing])
  return (
    <ExecutionGraph
      agentLabel={agentLabel}
      steps={steps}
      active={isRunning}
      runtimeState={run}
      expanded={wish ?? isRunning}
      onExpandedChange={setOpen}
      onOpenEvidence={onOpenEvidence}
    />
  )
}
