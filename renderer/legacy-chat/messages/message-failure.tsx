import { useChatStore } from "../../chat-state/store.ts"
import { messageFailure } from "../../chat-state/turn/send/message-failure.ts"
import { useKeptMessages } from "../../chat-state/turn/send/message-outbox.ts"
import { retryMessage } from "../../chat-state/turn/send/send-message.ts"
import { focusComposer } from "../../chat-view/composer/focus.ts"
import { FailureLine } from "../../chat-view/transcript/failure-line.tsx"

/** Stands below a message of the user's that nobody answers. */
export function MessageFailure({ id = "" }: { id?: string }) {
  const kept = useKeptMessages(messages => messages.get(id))
  const error = useChatStore(chat => messageFailure(chat, kept))
  if (error === undefined) return null
  const retry = () => {
    // The pressed button goes away, and the cursor would be lost with it.
    focusComposer()
    retryMessage(id).catch(reason => console.error("A message could not be sent again:", reason))
  }
  return (
    // Late: a page that begins anew learns only after a moment what is still being answered.
    <div className="animate-fade-in-late">
      <FailureLine data-testid="chat-message-failed" error={error} onRetry={retry} />
    </div>
  )
}
