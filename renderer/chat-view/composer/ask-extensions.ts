import { toast } from "sonner"
import { errorMessage } from "../../core/errors.ts"
import type { SendContext } from "../../extensions/extension.ts"
import { rendererExtensions } from "../../extensions/registry.ts"

let lastCheck: Promise<unknown> = Promise.resolve()

/**
 * Whether the extensions allow a message. Messages are checked one after the other (a queue), so that none can overtake
 * the one before.
 */
export function extensionsAllow(context: SendContext): Promise<boolean> {
  const isAllowed = lastCheck.then(() => check(context))
  lastCheck = isAllowed
  return isAllowed
}

/** If an extension blocks the message, the user sees the reason. */
async function check(context: SendContext): Promise<boolean> {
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
