import { useEffect, useState } from "react"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { getDraft, hasFailedAttachment, isMessage, useDraft } from "./draft.ts"
import type { Draft } from "./draft-types.ts"

const isSameMessage = (one: Draft, other: Draft): boolean =>
  one.text === other.text &&
  one.targetAgentId === other.targetAgentId &&
  one.attachments.length === other.attachments.length

/**
 * Handles an Enter while nothing can be sent, because the gateway restarts or a file is still being read. The message
 * is sent as soon as possible, unless the user changes it or opens another chat, or an attachment fails.
 */
export function useDeferredSend(canSend: boolean, send: () => void) {
  const sessionKey = useChatStore(chat => chat.currentSessionKey)
  const isChatKnown = useChatStore(chat => chat.sessionsListed)
  const [deferredMessage, setDeferredMessage] = useState<{ sessionKey: string | null; draft: Draft }>()
  const canWait = useDraft(
    draft =>
      deferredMessage !== undefined &&
      isSameMessage(deferredMessage.draft, draft) &&
      !hasFailedAttachment(draft),
  )
  const isWaiting = canWait && (deferredMessage?.sessionKey ?? sessionKey) === sessionKey
  if (deferredMessage && !isWaiting) setDeferredMessage(undefined)

  const isDue = isWaiting && canSend
  // biome-ignore lint/correctness/useExhaustiveDependencies: `send` is new each time, and must run only once.
  useEffect(() => {
    if (!isDue) return
    setDeferredMessage(undefined)
    send()
  }, [isDue])
  return {
    isWaiting,
    sendLater: () => {
      const draft = getDraft()
      // Before the list of chats has loaded, the message is for the chat that opens with that list.
      if (isMessage(draft)) setDeferredMessage({ sessionKey: isChatKnown ? sessionKey : null, draft })
    },
  }
}
