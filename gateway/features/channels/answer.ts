import type { ActiveRun } from "../../agent/active-run.ts"
import { runById } from "../../agent/runs-table.ts"
import { log } from "../../config/log.ts"
import { lastReply } from "../../sessions/last-reply.ts"
import { cutMiddle } from "../../tools/cut-middle.ts"
import { type Incoming, quoted } from "./channel.ts"
import { deliver, type Recipient } from "./deliver.ts"
import { allUnanswered, dropUnanswered } from "./unanswered.ts"

const wasInterrupted = "I was interrupted. Send it again to go on."
export const wasStopped = "I was stopped here."
/** It waited behind other work, and the one word ended both. */
const notBegun = "I was stopped before I came to this:"
const saidNothing = "I have nothing to say to this."
/** The reason names folders and addresses of the owner. */
const failedForGuest = "I can't answer now. My owner finds the reason in this chat on their own machine."

/** Sends what a run answers to a message, once it has ended. `hint` stands below it. */
export async function answer(run: ActiveRun, recipient: Recipient, message: Incoming, hint?: string) {
  const { runId, sessionKey } = run
  const end = await run.done
  // The next start tells the sender.
  if (run.stop.signal.reason === "gateway stops") return
  try {
    const failure = end.outcome === "failed" && (run.isGuest ? failedForGuest : end.message)
    const said = failure || lastReply(sessionKey, runId)
    const note = end.outcome === "aborted" ? stopNote(run, message) : said ? undefined : saidNothing
    await deliver(recipient, [said, note, hint].filter(Boolean).join("\n\n"), message)
  } finally {
    dropUnanswered(runId)
  }
}

const stopNote = ({ startedAt }: ActiveRun, { text = "" }: Incoming) =>
  startedAt ? wasStopped : `${notBegun}\n${quoted(cutMiddle(text, 200))}`

/** Answers what the last process left open. */
export function answerLeftOver() {
  const open = allUnanswered().map(entry => ({ ...entry, run: runById(entry.sessionKey, entry.runId) }))
  // They are kept in no order.
  open.sort((one, other) => (one.run?.sequence ?? 0) - (other.run?.sequence ?? 0))
  for (const { runId, sessionKey, recipient, message, run } of open) {
    const isReady = run?.outcome === "completed"
    deliver(recipient, (isReady && lastReply(sessionKey, runId)) || wasInterrupted, message)
      .finally(() => dropUnanswered(runId))
      .catch(error => log.error(`Nobody could be told of an interrupted answer: ${error.message}`))
  }
}
