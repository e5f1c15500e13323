import { useMemo } from "react"
import { useTranslation } from "react-i18next"
import { admissionText } from "../../chat-view/admission-text.ts"
import { ExecutionGraph } from "../../chat-view/execution-graph/execution-graph.tsx"
import { hasRunStatus } from "../../chat-view/execution-graph/run-status.ts"
import { translateMessage } from "../../core/translate-message.ts"
import { useItemExpandedOverride } from "./folds.ts"
import type { RowOf } from "./rows.ts"
import { useTranscriptActions } from "./transcript-context.ts"
import { projectTurnSteps } from "./turn-steps.ts"

type Head = RowOf<"turn-head">

/** Whether the turn has steps or a run status to show, not only a reply. */
export const hasGraph = ({ turn, run }: Head) =>
  hasRunStatus(run) ||
  turn.items.some(({ kind }) => kind === "tool-call" || kind === "thought" || kind === "plan")

export function TurnHead({ row }: { row: Head }) {
  const { t } = useTranslation("chat")
  const { admission } = row
  return (
    <>
      {hasGraph(row) && <TurnGraph row={row} />}
      {admission && (
        // The line is in the space above the reply, so that nothing moves when it appears and disappears.
        <p
          data-testid="chat-admission-state"
          title={admission.waitReason && translateMessage(admission.waitReason)}
          className="absolute inset-x-0 top-[2px] truncate pl-[35px] text-[12px] text-muted leading-[16px]"
        >
          {admissionText(admission, t)}
        </p>
      )}
    </>
  )
}

function TurnGraph({ row: { turn, timing, run } }: { row: Head }) {
  const { agentLabel, onOpenEvidence } = useTranscriptActions()
  const [override, setOpen] = useItemExpandedOverride(turn.id)
  const isRunning = timing?.status === "running"
  const steps = useMemo(() => projectTurnSteps(turn.items, timing), [turn.items, timing])
  return (
    <ExecutionGraph
      agentLabel={agentLabel}
      steps={steps}
      active={isRunning}
      runtimeState={run}
      expanded={override ?? isRunning}
      onExpandedChange={setOpen}
      onOpenEvidence={onOpenEvidence}
    />
  )
}
