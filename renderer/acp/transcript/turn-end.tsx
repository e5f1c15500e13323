import { AttachmentCard } from "../../chat-view/attachment-card.tsx"
import { hoveredTurn } from "./hovered-turn.ts"
import { RecoveryLine } from "./recovery-line.tsx"
import type { RowOf } from "./rows.ts"
import { TurnFooter } from "./turn-footer.tsx"

/** What stands below the agent's answer: its files, how long it took, and whether it is being recovered. */
export function TurnEnd({ row: { turn, timing, recovery, groupId } }: { row: RowOf<"turn-end"> }) {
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
      {(timing || hasText) && (
        <TurnFooter turn={turn} timing={timing} hasText={hasText} isHovered={isHovered} />
      )}
      {recovery && <RecoveryLine text={recovery} />}
    </div>
  )
}
