import { useEffect, useState } from "react"
import { useChatStore } from "../../chat-state/store.ts"
import { getDraft, hasFailedAttachment, isMessage, useDraft } from "./draft.ts"
import type { Draft } from "./draft-types.ts"

const isSameMessage = (one: Draft, other: Draft): boolean =>
  one.text === other.text &&
  one.targetAgentId === other.targetAgentId &&
  one.attachments.length === other.attachments.length

/**
 * For an Enter that comes while nothing can be sent: the gateway restarts, or a file is still being read. The message goes
 * as soon as it can, unless the user changes it or turns to another chat.
 */
export function useDeferredSend(canSend: boolean, send: () => void) {
  const sessionKey = useChatStore(chat => chat.currentSessionKey)
  const isChatKnown = useChatStore(chat => chat.sessionsListed)
  const [wish, setWish] = useState<{ sessionKey: string | null; draft: Draft }>()
  const canWait = useDraft(
    draft => wish !== undefined && isSameMessage(wish.draft, draft) && !hasFailedAttachment(draft),
  )
  const isWaiting = canWait && (wish?.sessionKey ?? sessionKey) === sessionKey
  if (wish && !isWaiting) setWish(undefined)

  const isDue = isWaiting && canSend
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is sent once, by what `send` is then.
  useEffect(() => {
    if (!isDue) return
    setWish(undefined)
    send()
  }, [isDue])
  return {
    isWaiting,
    sendLater: () => {
      const draft = getDraft()
      // At a start it is for the chat that opens with the first list.
      if (isMessage(draft)) setWish({ sessionKey: isChatKnown ? sessionKey : null, draft })
    },
  }
}
