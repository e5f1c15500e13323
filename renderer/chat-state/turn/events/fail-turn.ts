import { reloadHistory } from "../../history/load-history.ts"
import { getChat, setChat } from "../../state.ts"
import { endTurn } from "../transitions.ts"

interface Failure {
  runId: string
  text: string
  /** The model has failed, not the request. */
  isRunError: boolean
}

/** So long the gateway may take to connect to the model again. */
const graceMs = 12_000

let deferred: ReturnType<typeof setTimeout> | undefined

export const cancelDeferredFailure = (): void => clearTimeout(deferred)

/** A connection that broke is no end yet. Whatever comes next of the reply takes this back. */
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

/** Ends the turn, with what was written of the reply and why there is no more. */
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
