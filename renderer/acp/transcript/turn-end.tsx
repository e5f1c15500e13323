import { AcpAttachmentCard } from "../files/attachment-card.tsx"
import { AcpTurnFileActivity } from "../files/turn-file-activity.tsx"
import { hoveredTurn } from "./hovered-turn.ts"
import { RecoveryLine } from "./recovery-line.tsx"
import type { RowOf } from "./rows.ts"
import { useTranscriptActions } from "./transcript-context.ts"
import { TurnFooter } from "./turn-footer.tsx"
import { visiblePart } from "./visible-part.ts"

/** The end of a turn: its files, its duration or why it failed, and the state of its recovery. */
export function TurnEnd({ row }: { row: RowOf<"turn-end"> }) {
  const { turn, timing, failure, recovery, changedFiles, groupId } = row
  const { workspaceRoot } = useTranscriptActions()
  const isHovered = hoveredTurn(hovered => hovered.groupId === groupId)
  const hasText = turn.items.some(
    item =>
      item.kind === "message-segment" &&
      item.parts.some(part => part.kind === "markdown" && visiblePart(part)?.text.trim()),
  )
  return (
    <div className="flex flex-col gap-[12px] not-empty:pt-[12px]">
      {turn.attachments.map(part => (
        <AcpAttachmentCard key={part.attachmentId} part={part} />
      ))}
      {changedFiles && workspaceRoot && (
        <AcpTurnFileActivity summaries={changedFiles} workspaceRoot={workspaceRoot} />
      )}
      {(timing || hasText || failure !== undefined) && (
        <TurnFooter turn={turn} timing={timing} failure={failure} hasText={hasText} isHovered={isHovered} />
      )}
      {recovery && !(failure !== undefined && recovery === "acp.runCancelled") && (
        <RecoveryLine text={recovery} />
      )}
    </div>
  )
}
