import { useTranslation } from "react-i18next"
import { UserSpeaker } from "../../chat-view/transcript/speaker.tsx"
import type { PromptDelivery } from "../session/types.ts"
import type { AcpMessageSegment } from "../timeline/types.ts"
import { AcpMessagePartView } from "./message-part.tsx"
import { PromptFailure } from "./prompt-failure.tsx"

interface MessageBubbleProps {
  item: AcpMessageSegment
  delivery?: PromptDelivery
}

/** The user's prompt, and its state if it is queued or has failed. */
export function AcpMessageBubble({ item, delivery }: MessageBubbleProps) {
  const { t } = useTranslation("chat")
  return (
    <div data-testid="acp-user-message" className="ml-auto flex w-fit max-w-4/5 flex-col items-end gap-1.5">
      <UserSpeaker />
      {item.parts.map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a prompt stay as they are.
        <AcpMessagePartView key={index} part={part} tone="user" />
      ))}
      {delivery?.status === "queued" && (
        // Fades in late, since most prompts wait only for a moment.
        <p
          role="status"
          data-testid="acp-prompt-queued"
          className="animate-fade-in-late text-[12px] text-faint"
        >
          {t("acp.promptQueued")}
        </p>
      )}
      {delivery?.status === "failed" && (
        <PromptFailure messageId={item.messageId} error={delivery.error} canDismiss={item.optimistic} />
      )}
    </div>
  )
}
