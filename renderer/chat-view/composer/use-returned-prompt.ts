import { useEffect, useRef } from "react"
import { leavePromptWithChat, restoreReturnedPrompt, useDraft } from "./draft.ts"

/**
 * Returns a prompt that could not be sent to the empty input of its chat. If the user leaves a busy chat, the prompt
 * stays with it.
 */
export function useReturnedPrompt(
  sessionKey: string,
  { sending, isComposing }: { sending: boolean; isComposing: boolean },
): void {
  const wasSending = useRef(sending)
  useEffect(
    () => () => {
      // A busy chat accepts the message later. After other failures, the user often retries it in a new chat.
      if (wasSending.current) leavePromptWithChat(sessionKey)
    },
    [sessionKey],
  )
  useEffect(() => {
    wasSending.current = sending
  }, [sending])

  const isAwaited = useDraft(
    draft =>
      !draft.text &&
      !draft.attachments.length &&
      draft.returned.some(prompt => prompt.sessionKey === sessionKey),
  )
  useEffect(() => {
    if (isAwaited && !isComposing) restoreReturnedPrompt(sessionKey)
  }, [isAwaited, isComposing, sessionKey])
}
