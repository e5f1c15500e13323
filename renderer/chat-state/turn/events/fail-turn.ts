import { getChat, setChat } from "../../chat-store.ts"
import { reloadHistory } from "../../history/load-history.ts"
import { endTurn } from "../transitions.ts"

interface Failure {
  runId: string
  text: string
  /** Whether the model has failed, and not the request. */
  isRunError: boolean
}

/** Milliseconds that the gateway has to reconnect to the model. */
const graceMs = 12_000

let deferred: ReturnType<typeof setTimeout> | undefined

export const cancelDeferredFailure = (): void => clearTimeout(deferred)

/** Fails the turn unless the reply continues soon, since the gateway retries after a broken connection. */
export function deferFailure(failure: Failure): void {
  const { currentSessionKey } = getChat()
  cancelDeferredFailure()
  deferred = setTimeout(() => {
    const chat = getChat()
    const isOfTurn = !chat.activeRunId || chat.activeRunId === failure.runId
    if (chat.currentSessionKey === currentSessionKey && isOfTurn && (chat.sending || chat.error))
      failTurn(failure)
  }, graceMs)
}

/** Ends the turn with an error. The text written so far stays. */
export function failTurn({ text, isRunError }: Failure): void {
  const chat = getChat()
  cancelDeferredFailure()
  setChat({
    ...endTurn(chat, { ...chat, sessionKey: chat.currentSessionKey }),
    error: isRunError ? null : text,
    runError: isRunError ? text : null,
  })
  if (chat.sending) reloadHistory()
}
