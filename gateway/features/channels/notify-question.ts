import { type ActiveRun, runsOf } from "../../agent/active-run.ts"
import { onRunEvent } from "../../agent/emit.ts"
import type { Question } from "../../protocol/run-events.ts"
import type { Incoming } from "./channel.ts"
import { deliver, type Recipient } from "./deliver.ts"
import { translations } from "./translations.ts"

/** The questions of which a sender has been notified. */
const notifiedQuestions = new WeakSet<Question>()

/**
 * Notifies the sender if their message is queued behind an open question in the application, perhaps for hours: the
 * user has continued the chat there, and has left the desk. Happens once for each question, also if it comes later.
 */
export function notifyQuestion(
  { sessionKey, isGuest, done }: ActiveRun,
  recipient: Recipient,
  message: Incoming,
) {
  const notifyIfAsked = () => {
    const question = runsOf(sessionKey).find(run => run.question)?.question
    if (!question || notifiedQuestions.has(question)) return
    notifiedQuestions.add(question)
    stop()
    const { waitsForAnswer, howToStop } = translations(message)
    const isOpen = () => runsOf(sessionKey).some(run => run.question === question)
    // A guest can't stop the user's work, only runs of guests.
    deliver(recipient, isGuest ? waitsForAnswer : waitsForAnswer + howToStop, message, isOpen).catch(() => {})
  }
  const stop = onRunEvent(({ type }, run) => {
    if (type === "question" && run.sessionKey === sessionKey) notifyIfAsked()
  })
  done.finally(stop)
  notifyIfAsked()
}
