import type { ActiveRun } from "../../agent/active-run.ts"
import { runById } from "../../agent/runs-table.ts"
import { log } from "../../core/log.ts"
import { lastReply } from "../../sessions/last-reply.ts"
import { truncateMiddle } from "../../tools/truncate-middle.ts"
import { type Incoming, quoted } from "./channel.ts"
import { deliver, maxAnswerAgeMs, type Recipient } from "./deliver.ts"
import { translations } from "./translations.ts"
import { allUnanswered, dropUnanswered } from "./unanswered.ts"

/** Waits for the end of a run, and sends its reply to the chat of the message, with `hint` below it. */
export async function sendReplyOf(run: ActiveRun, recipient: Recipient, message: Incoming, hint?: string) {
  const { runId, sessionKey } = run
  const end = await run.done
  // The next start answers the message: see `answerLeftOver`.
  if (run.abortController.signal.reason === "gateway stops") return
  try {
    const failure =
      end.outcome === "failed" && (run.isGuest ? translations(message).failedForGuest : end.message)
    // Sent even if the run has failed: only the end of a long reply may be missing.
    const said = lastReply(sessionKey, runId)
    const note =
      end.outcome === "aborted"
        ? stopNote(run, message)
        : failure || (!said && translations(message).saidNothing)
    await deliver(recipient, [said, note, hint].filter(Boolean).join("\n\n"), message)
  } finally {
    dropUnanswered(runId)
  }
}

function stopNote({ startedAt }: ActiveRun, message: Incoming): string {
  const { wasStopped, notBegun } = translations(message)
  return startedAt ? wasStopped : `${notBegun}\n${quoted(truncateMiddle(message.text ?? "", 200))}`
}

/** Answers the messages that the last process has left unanswered. */
export function answerLeftOver() {
  const open = allUnanswered().map(entry => ({ ...entry, run: runById(entry.sessionKey, entry.runId) }))
  // Restores the order of the messages. The stored records have none.
  open.sort((one, other) => (one.run?.sequence ?? 0) - (other.run?.sequence ?? 0))
  for (const { runId, sessionKey, recipient, message, run } of open) {
    if (run && Date.now() - run.acceptedAt > maxAnswerAgeMs) {
      dropUnanswered(runId)
      continue
    }
    const isReady = run?.outcome === "completed"
    deliver(
      recipient,
      (isReady && lastReply(sessionKey, runId)) || translations(message).wasInterrupted,
      message,
    )
      .finally(() => dropUnanswered(runId))
      .catch(error => log.error(`A leftover message could not be answered: ${error.message}`))
  }
}
