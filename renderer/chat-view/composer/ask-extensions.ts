import { toast } from "sonner"
import { errorMessage } from "../../core/errors.ts"
import type { SendContext } from "../../extensions/extension.ts"
import { rendererExtensions } from "../../extensions/registry.ts"

let lastAnswer: Promise<unknown> = Promise.resolve()

/** Whether a message may go. One after the other, or a quick answer would let it overtake the one before. */
export function extensionsAllow(context: SendContext): Promise<boolean> {
  const answer = lastAnswer.then(() => ask(context))
  lastAnswer = answer
  return answer
}

/** When an extension holds the message back, the user is told why. */
async function ask(context: SendContext): Promise<boolean> {
  try {
    const { ok, message } = await rendererExtensions.runChatBeforeSend(context)
    if (!ok && message) toast.error(message)
    return ok
  } catch (error) {
    console.error("[extensions] A message could not be checked:", error)
    toast.error(errorMessage(error))
    return false
  }
}
