import { messageFailure } from "../../chat-state/turn/send/message-failure.ts"
import { useOutbox } from "../../chat-state/turn/send/message-outbox.ts"
import { retryMessage } from "../../chat-state/turn/send/send-message.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { focusComposer } from "../../chat-view/composer/composer-focus.ts"
import { FailureLine } from "../../chat-view/transcript/failure-line.tsx"

/** The reason why a message of the user has no reply, with a button to retry. */
export function MessageFailure({ id = "" }: { id?: string }) {
  const kept = useOutbox(messages => messages.get(id))
  const error = useChatStore(chat => messageFailure(chat, kept))
  if (error === undefined) return null
  const retry = () => {
    // The focus would be lost with the pressed button.
    focusComposer()
    retryMessage(id).catch(reason => console.error("A retry of a message failed:", reason))
  }
  return (
    // Fades in late: after a reload, it takes a moment until the page knows which messages are still being answered.
    <div className="animate-fade-in-late">
      <FailureLine data-testid="chat-message-failed" error={error} onRetry={retry} />
    </div>
  )
}
