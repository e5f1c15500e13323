import { NoteLine } from "../../chat-view/transcript/note-line.tsx"
import { AcpAttachmentCard } from "../files/attachment-card.tsx"
import { LateImages } from "./late-images-view.tsx"
import { AcpMessagePartView } from "./message-part.tsx"
import { AcpPermissionCard } from "./permission-card.tsx"
import { AcpPlanCard } from "./plan-card.tsx"
import { RecoveryLine } from "./recovery-line.tsx"
import type { TranscriptRow } from "./rows.ts"
import { AcpThoughtBlock } from "./thought.tsx"
import { AcpToolCallCard } from "./tool-card.tsx"
import { AcpToolCallGroup } from "./tool-group.tsx"
import { useTranscriptActions } from "./transcript-context.ts"
import { TurnEnd } from "./turn-end.tsx"
import { TurnHead } from "./turn-head.tsx"
import { AcpMessageBubble } from "./user-message.tsx"

export function RowContentView({ row }: { row: TranscriptRow }) {
  const { onPermissionSelect } = useTranscriptActions()
  switch (row.kind) {
    case "prompt":
      return <AcpMessageBubble item={row.item} delivery={row.delivery} />
    case "prompt-attachments":
      return (
        <div className="ml-auto flex w-1/2 flex-wrap justify-end gap-1.5">
          {row.attachments.map(part => (
            <AcpAttachmentCard key={part.attachmentId} part={part} tone="user" />
          ))}
        </div>
      )
    case "recovery":
      return <RecoveryLine text={row.text} />
    case "turn-head":
      return <TurnHead row={row} />
    case "reply":
      return (
        <>
          <div data-testid="acp-assistant-message">
            <AcpMessagePartView
              part={row.part}
              linkDefinitions={row.linkDefinitions}
              tone="assistant"
              isContinued={row.isContinued}
              isGrowing={row.isGrowing}
            />
          </div>
          <LateImages items={row.images} />
        </>
      )
    case "thought":
      return <AcpThoughtBlock item={row.item} />
    case "plan":
      return <AcpPlanCard item={row.item} />
    case "note":
      return <NoteLine note={row.item.note} />
    case "permission":
      return <AcpPermissionCard item={row.item} onSelect={onPermissionSelect} />
    case "tool":
      return (
        <>
          <AcpToolCallCard item={row.item} />
          <LateImages items={row.images} />
        </>
      )
    case "tool-group":
      return (
        <>
          <AcpToolCallGroup group={row.group} from={row.from} isFolded={row.isFolded} />
          <LateImages items={row.images} />
        </>
      )
    case "turn-end":
      return <TurnEnd row={row} />
  }
}
