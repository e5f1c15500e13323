import { useEffect, useRef } from "react"
import { leavePrompt, takeBackPrompt, useDraft } from "./draft.ts"

/** A prompt that was refused comes back to the empty input of its chat, and stays with that chat. */
export function useReturnedPrompt(
  sessionKey: string,
  { sending, isComposing }: { sending: boolean; isComposing: boolean },
): void {
  const wasSending = useRef(sending)
  useEffect(
    () => () => {
      // Only a busy chat takes the message later. After other refusals it is often tried again in a new one.
      if (wasSending.current) leavePrompt(sessionKey)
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
    if (isAwaited && !isComposing) takeBackPrompt(sessionKey)
  }, [isAwaited, isComposing, sessionKey])
}
