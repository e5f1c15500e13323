import { useMemo } from "react"
import { useTranslation } from "react-i18next"
import { AttachmentCard } from "../../chat-view/attachment-card.tsx"
import { ExecutionGraph } from "../../chat-view/execution-graph/execution-graph.tsx"
import { cx } from "../../ui/cx.ts"
import { admissionText } from "./admission-text.ts"
import { useOpenWish } from "./folds.ts"
import { hoveredTurn } from "./hovered-turn.ts"
import { AcpMessagePartView } from "./message-part.tsx"
import { AcpPermissionCard } from "./permission-card.tsx"
import { AcpPlanCard } from "./plan-card.tsx"
import type { RowContent, TranscriptRow } from "./rows.ts"
import { AcpThoughtBlock } from "./thought.tsx"
import { AcpToolCallCard } from "./tool-card.tsx"
import { AcpToolCallGroup } from "./tool-group.tsx"
import { useTranscriptActions } from "./transcript-context.ts"
import { TurnFooter } from "./turn-footer.tsx"
import { projectTurnSteps } from "./turn-steps.ts"
import { AcpMessageBubble } from "./user-message.tsx"

type Row<Kind extends RowContent["kind"]> = Extract<TranscriptRow, { kind: Kind }>

export function RowContentView({ row }: { row: TranscriptRow }) {
  const { t } = useTranslation("chat")
  const { onRetryPrompt, onPermissionSelect } = useTranscriptActions()
  switch (row.kind) {
    case "prompt":
      return <AcpMessageBubble item={row.item} delivery={row.delivery} onRetryPrompt={onRetryPrompt} />
    case "prompt-attachments":
      return (
        <div className="ml-auto flex w-1/2 flex-col gap-1.5">
          {row.attachments.map(part => (
            <AttachmentCard key={part.attachmentId} part={part} />
          ))}
        </div>
      )
    case "graph":
      return <TurnGraph row={row} />
    case "admission":
      return (
        <p role="status" data-testid="chat-admission-state" className="text-[12px] text-muted">
          {admissionText(row.admission, t)}
        </p>
      )
    case "answer":
      return (
        <div data-testid="acp-assistant-message">
          <AcpMessagePartView
            part={row.part}
            tone="assistant"
            isContinued={row.isContinued}
            isGrowing={row.isGrowing}
          />
        </div>
      )
    case "thought":
      return <AcpThoughtBlock item={row.item} />
    case "plan":
      return <AcpPlanCard item={row.item} />
    case "permission":
      return <AcpPermissionCard item={row.item} onSelect={onPermissionSelect} />
    case "tool":
      return <AcpToolCallCard item={row.item} />
    case "tool-group":
      return <AcpToolCallGroup group={row.group} isFolded={row.isFolded} />
    case "grouped-tool":
      return (
        <div className={cx("border-line border-x border-b", row.isLast && "rounded-b-[10px]")}>
          <AcpToolCallCard item={row.item} grouped />
        </div>
      )
    case "attachment":
      return <AttachmentCard part={row.part} />
    case "footer":
      return <Footer row={row} />
    case "recovery":
      return (
        <p role="status" data-testid="acp-chat-recovery-status" className="text-[12px] text-muted">
          {t(row.text)}
        </p>
      )
  }
}

function TurnGraph({ row: { turn, timing, run } }: { row: Row<"graph"> }) {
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

function Footer({ row: { turn, timing, groupId } }: { row: Row<"footer"> }) {
  const isHovered = hoveredTurn(hovered => hovered.groupId === groupId)
  return <TurnFooter turn={turn} timing={timing} isHovered={isHovered} />
}
