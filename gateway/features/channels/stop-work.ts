import { runsOf, stopRun } from "../../agent/active-run.ts"
import { cancelRuns } from "../../agent/run.ts"
import { log } from "../../core/log.ts"
import type { Incoming } from "./channel.ts"
import { deliver, type Recipient } from "./deliver.ts"
import { translations } from "./translations.ts"

/**
 * Finds "stop" in the languages of the application, also behind a mention (", stop!") or as a command ("/stop"), but
 * not "Stop the server".
 */
const stopWord =
  /^[\s,，:：/]*(stop|стоп|останови(ть|сь|тесь)?|停|停止|停下|停下来|止めて|やめて|ストップ)[\s.!…。！]*$/i

/** Whether a message only says "stop". As a prompt, it would be queued behind the very work that it should end. */
export const asksToStop = (text = ""): boolean => stopWord.test(text)

/**
 * Stops the work of a chat if the message asks for that. Returns false if it doesn't, or if there is no work that the
 * sender can stop: then the agent reads the message. A guest can only stop runs of guests.
 */
export function stopWork(sessionKey: string, isGuest: boolean, recipient: Recipient, message: Incoming) {
  if (!asksToStop(message.text)) return false
  const running = runsOf(sessionKey).find(({ startedAt }) => startedAt)
  if (running && running.origin !== "channel" && !isGuest) {
    // The active run was started in the application. The sender's own messages are queued behind it, and continue now.
    stopRun(running, "user")
    deliver(recipient, translations(message).wasStopped, message).catch(() => {})
  } else if (!cancelRuns(sessionKey, run => run.origin === "channel" && (!isGuest || run.isGuest === true))) {
    return false
  }
  log.info(`${recipient.channelId}: a sender has stopped the work`)
  return true
}
