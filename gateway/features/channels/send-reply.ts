import type { ActiveRun } from "../../agent/active-run.ts"
import { runById } from "../../agent/runs-table.ts"
import { log } from "../../core/log.ts"
import { lastReply } from "../../sessions/last-reply.ts"
import { truncateMiddle } from "../../tools/truncate-middle.ts"
import { type Incoming, quoted } from "./channel.ts"
import { deliver, maxReplyAgeMs, type Recipient } from "./deliver.ts"
import { allPendingReplies, dropPendingReply } from "./pending-replies.ts"
import { translations } from "./translations.ts"

/** Waits for the end of a run, and sends its reply to the chat of the message, with `hint` below it. */
export async function sendReplyOf(run: ActiveRun, recipient: Recipient, message: Incoming, hint?: string) {
  const { runId, sessionKey } = run
  const end = await run.done
  // The next start replies to the message: see `replyToLeftoverMessages`.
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
    dropPendingReply(runId)
  }
}

/** Returns what the sender is told about a run that was aborted. */
function stopNote({ startedAt }: ActiveRun, message: Incoming): string {
  const { wasStopped, notBegun } = translations(message)
  return startedAt ? wasStopped : `${notBegun}\n${quoted(truncateMiddle(message.text ?? "", 200))}`
}

/**
 * Replies to the messages that had no reply yet when the gateway last ended: with the reply, or that it was
 * interrupted.
 */
export function replyToLeftoverMessages() {
  const open = allPendingReplies().map(entry => ({ ...entry, run: runById(entry.sessionKey, entry.runId) }))
  // Restores the order of the messages. The stored records have none.
  open.sort((one, other) => (one.run?.sequence ?? 0) - (other.run?.sequence ?? 0))
  for (const { runId, sessionKey, recipient, message, run } of open) {
    if (run && Date.now() - run.acceptedAt > maxReplyAgeMs) {
      dropPendingReply(runId)
      continue
    }
    const isReady = run?.outcome === "completed"
    deliver(
      recipient,
      (isReady && lastReply(sessionKey, runId)) || translations(message).wasInterrupted,
      message,
    )
      .finally(() => dropPendingReply(runId))
      .catch(error => log.error(`A leftover message got no reply: ${error.message}`))
  }
}
