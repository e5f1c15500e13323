import { runsOf, stopRun } from "../../agent/active-run.ts"
import { cancelRuns } from "../../agent/run.ts"
import { log } from "../../core/log.ts"
import type { Incoming } from "./channel.ts"
import { deliver, type Recipient } from "./deliver.ts"
import { translations } from "./translations.ts"

/** In the languages of the application, as people write it behind a mention, or as a command of the messenger. */
const stop =
  /^[\s,，:：/]*(stop|стоп|останови(ть|сь|тесь)?|停|停止|停下|停下来|止めて|やめて|ストップ)[\s.!…。！]*$/i

/** Only when it stands alone. It would else wait behind the very work that it is to end. */
export const asksToStop = (text = ""): boolean => stop.test(text)

/**
 * Ends the work of a chat when a message asks for that. Answers false when there is none: then the agent reads it. A
 * guest ends only what guests have asked for.
 */
export function stopWork(sessionKey: string, isGuest: boolean, recipient: Recipient, message: Incoming) {
  if (!asksToStop(message.text)) return false
  const running = runsOf(sessionKey).find(({ startedAt }) => startedAt)
  if (running && running.origin !== "channel" && !isGuest) {
    // It was begun in the application, and the messages from here go on behind it.
    stopRun(running, "user")
    deliver(recipient, translations(message).wasStopped, message).catch(() => {})
  } else if (!cancelRuns(sessionKey, run => run.origin === "channel" && (!isGuest || run.isGuest === true))) {
    return false
  }
  log.info(`${recipient.channelId}: its sender stopped the work`)
  return true
}
