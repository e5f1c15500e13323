import { AttachmentCard } from "../../chat-view/attachment-card.tsx"
import { hoveredTurn } from "./hovered-turn.ts"
import { RecoveryLine } from "./recovery-line.tsx"
import type { RowOf } from "./rows.ts"
import { TurnFooter } from "./turn-footer.tsx"

/** What stands below the agent's answer: its files, how long it took, and whether it is being recovered. */
export function TurnEnd({ row }: { row: RowOf<"turn-end"> }) {
  const { turn, timing, failure, recovery, groupId } = row
  const isHovered = hoveredTurn(hovered => hovered.groupId === groupId)
  const hasText = turn.items.some(
    item =>
      item.kind === "message-segment" &&
      item.parts.some(part => part.kind === "markdown" && part.text.trim() !== ""),
  )
  return (
    <div className="flex flex-col gap-[12px] not-empty:pt-[12px]">
      {turn.attachments.map(part => (
        <AttachmentCard key={part.attachmentId} part={part} />
      ))}
      {(timing || hasText || failure !== undefined) && (
        <TurnFooter turn={turn} timing={timing} failure={failure} hasText={hasText} isHovered={isHovered} />
      )}
      {recovery && !(failure !== undefined && recovery === "acp.runCancelled") && (
        <RecoveryLine text={recovery} />
      )}
    </div>
  )
}
