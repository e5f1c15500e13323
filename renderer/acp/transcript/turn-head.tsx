import { useMemo } from "react"
import { useTranslation } from "react-i18next"
import { admissionText, isPassingAdmission } from "../../chat-view/admission-text.ts"
import { ExecutionGraph } from "../../chat-view/execution-graph/execution-graph.tsx"
import { hasRunStatus } from "../../chat-view/execution-graph/run-status.ts"
import { cx } from "../../ui/cx.ts"
import { useOpenWish } from "./folds.ts"
import type { RowOf } from "./rows.ts"
import { useTranscriptActions } from "./transcript-context.ts"
import { projectTurnSteps } from "./turn-steps.ts"

type Head = RowOf<"turn-head">

/** What the agent did on the way to its answer is worth a line; an answer alone is not. */
const hasGraph = ({ turn, run }: Head) =>
  hasRunStatus(run) ||
  turn.items.some(({ kind }) => kind === "tool-call" || kind === "thought" || kind === "plan")

export const hasHead = (head: Head) =>
  hasGraph(head) || (head.admission !== undefined && !isPassingAdmission(head.admission))

export function TurnHead({ row }: { row: Head }) {
  const { t } = useTranslation("chat")
  const { admission } = row
  return (
    <div className="flex flex-col gap-[12px]">
      {hasGraph(row) && <TurnGraph row={row} />}
      {admission && (
        // What will be gone soon stands in the space above the answer, so that nothing moves then.
        <p
          role="status"
          data-testid="chat-admission-state"
          className={cx(
            "text-[12px] text-muted",
            isPassingAdmission(admission) && "absolute top-[2px] leading-[16px]",
          )}
        >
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
