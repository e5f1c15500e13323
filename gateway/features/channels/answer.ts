import type { ActiveRun } from "../../agent/active-run.ts"
import { runById } from "../../agent/runs-table.ts"
import { log } from "../../core/log.ts"
import { lastReply } from "../../sessions/last-reply.ts"
import { cutMiddle } from "../../tools/truncate-middle.ts"
import { type Incoming, quoted } from "./channel.ts"
import { deliver, type Recipient, tooLateMs } from "./deliver.ts"
import { translations } from "./translations.ts"
import { allUnanswered, dropUnanswered } from "./unanswered.ts"

/** Sends what a run answers to a message, once it has ended. `hint` stands below it. */
export async function answer(run: ActiveRun, recipient: Recipient, message: Incoming, hint?: string) {
  const { runId, sessionKey } = run
  const end = await run.done
  // The next start tells the sender.
  if (run.stop.signal.reason === "gateway stops") return
  try {
    const failure =
      end.outcome === "failed" && (run.isGuest ? translations(message).failedForGuest : end.message)
    // Of a long answer only the end may be missing.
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
  return startedAt ? wasStopped : `${notBegun}\n${quoted(cutMiddle(message.text ?? "", 200))}`
}

/** Answers what the last process left open. */
export function answerLeftOver() {
  const open = allUnanswered().map(entry => ({ ...entry, run: runById(entry.sessionKey, entry.runId) }))
  // They are kept in no order.
  open.sort((one, other) => (one.run?.sequence ?? 0) - (other.run?.sequence ?? 0))
  for (const { runId, sessionKey, recipient, message, run } of open) {
    if (run && Date.now() - run.acceptedAt > tooLateMs) {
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
      .catch(error => log.error(`Nobody could be told of an interrupted answer: ${error.message}`))
  }
}
