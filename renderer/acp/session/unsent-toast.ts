import i18next from "i18next"
import { toast } from "sonner"
import { typedPrompt } from "../../chat-state/message-text/typed-prompt.ts"
import { openSession } from "../../core/chat-list/open-session.ts"
import type { OutboxPrompt } from "./types.ts"

/**
 * Shows an error without a timeout: users who have switched to another chat take the message for sent. Despite its key,
 * the text isn't only for a failed retry.
 */
export function showUnsentToast({ sessionKey, messageId, message, media = [] }: OutboxPrompt): void {
  toast.error(i18next.t("chat:acp.promptRetryFailed"), {
    id: messageId,
    description: typedPrompt(message).trim() || media.map(({ fileName }) => fileName).join(", "),
    descriptionClassName: "line-clamp-3",
    duration: Number.POSITIVE_INFINITY,
    action: { label: i18next.t("common:actions.show"), onClick: () => openSession(sessionKey) },
  })
}

/** To be called when the chat shows the failure itself, or is gone. */
export const dismissUnsentToast = (messageId: string) => void toast.dismiss(messageId)
