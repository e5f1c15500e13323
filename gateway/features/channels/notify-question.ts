import { type ActiveRun, runsOf } from "../../agent/active-run.ts"
import { onRunEvent } from "../../agent/emit.ts"
import type { Question } from "../../protocol/run-events.ts"
import type { Incoming } from "./channel.ts"
import { deliver, type Recipient } from "./deliver.ts"
import { translations } from "./translations.ts"

/** Those of which a sender has been told. */
const told = new WeakSet<Question>()

/**
 * The user has gone on with this chat in the application, the agent asks something there, and nobody is at the desk:
 * a message waits behind that question, maybe for hours. Its sender is told once, also when the question comes later.
 */
export function tellOfQuestion(
  { sessionKey, isGuest, done }: ActiveRun,
  recipient: Recipient,
  message: Incoming,
) {
  const look = () => {
    const question = runsOf(sessionKey).find(run => run.question)?.question
    if (!question || told.has(question)) return
    told.add(question)
    stop()
    const { waitsForAnswer, howToStop } = translations(message)
    // A guest's "stop" ends only what they asked for themselves.
    const isOpen = () => runsOf(sessionKey).some(run => run.question === question)
    deliver(recipient, isGuest ? waitsForAnswer : waitsForAnswer + howToStop, message, isOpen).catch(() => {})
  }
  const stop = onRunEvent(({ type }, run) => {
    if (type === "question" && run.sessionKey === sessionKey) look()
  })
  done.finally(stop)
  look()
}
