import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import { lastReplies } from "../../chat-state/history/last-replies.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { backgroundSessions, changeTimelineOf } from "./background-sessions.ts"
import { changePrompt, outbox, promptAt } from "./prompt-outbox.ts"
import { sendQueuedPrompt } from "./prompts.ts"
import { isRunActive } from "./run-state.ts"
import { applyRun } from "./runs.ts"
import { getSession } from "./session-store.ts"
import { showPrompt } from "./show-prompt.ts"
import type { OutboxPrompt } from "./types.ts"
import { holdEvents } from "./updates.ts"

export function applyRecoveryEnvelope(report: AcpRunRecoveryEnvelope): void {
  const { sessionKey } = report
  // Held back while the session loads, like the events before it.
  if (!backgroundSessions.has(sessionKey) && holdEvents([{ kind: "recovery", envelope: report }])) return
  const prompt = findPrompt(report)
  if (!prompt) return
  if (isLost(report) && (prompt.resendCount ?? 0) < maxResends) {
    resendUnlessAnswered(prompt, report).catch(error =>
      console.error("A prompt could not be looked for:", error),
    )
    return
  }
  applyRun(prompt, report)
  if (!isRunActive(report)) sendQueuedPrompt(sessionKey)
}

/** Returns undefined if the report is about an attempt that a newer one has replaced. */
function findPrompt(report: AcpRunRecoveryEnvelope): OutboxPrompt | undefined {
  const prompt = promptAt(report.sessionKey, "sent")
  if (prompt?.generation !== report.generation) return undefined
  const { messageId, promptAttemptId } = prompt
  // Sent before the page was reloaded: only its session and generation are known.
  if (!promptAttemptId) return prompt
  // The host omits the attempt's id if it never got one.
  const isSame = (report.promptAttemptId ?? promptAttemptId) === promptAttemptId
  return isSame && report.messageId === messageId ? prompt : undefined
}

const recentMessages = 100
/** Limits the retries of a prompt that crashes the process each time. */
const maxResends = 3

/** Whether the gateway doesn't know the run, or couldn't be asked: there is nothing for the user to confirm. */
const isLost = ({ state, reason = "" }: AcpRunRecoveryEnvelope) =>
  state === "blocked" && /^recovery_(not_found|failed)/.test(reason)

/**
 * Sends a prompt again that may have been lost when a process died. With the same message id this is idempotent: it is
 * answered once, whatever the gateway already has.
 */
async function resendUnlessAnswered(prompt: OutboxPrompt, report: AcpRunRecoveryEnvelope): Promise<void> {
  const { sessionKey, messageId, promptAttemptId } = prompt
  const history = await hostApi.sessions
    .history({ sessionKey, limit: recentMessages })
    .catch(() => ({ success: false }) as const)
  const current = outbox.get(messageId)
  if (current?.stage !== "sent" || current.promptAttemptId !== promptAttemptId) return
  const reply = history.success ? lastReplies(history.messages).get(messageId) : undefined
  if (reply?.stopReason === "stop") {
    applyRun(current, { ...report, state: "terminal", reason: undefined })
    sendQueuedPrompt(sessionKey)
  } else requeuePrompt(current)
}

/** Resumes the shown chat's run after the user has confirmed it: an interrupted command may have had any effect. */
export function continueRun(): void {
  const { activeSessionKey } = getSession()
  const prompt = activeSessionKey && promptAt(activeSessionKey, "sent")
  if (prompt && prompt.run?.state === "blocked") requeuePrompt(prompt)
}

function requeuePrompt(prompt: OutboxPrompt): void {
  const { sessionKey, messageId, resendCount = 0 } = prompt
  changeTimelineOf(prompt, timeline => showPrompt(timeline, prompt, { queued: true }))
  // Without a generation, it is also sent if its chat is shown again only later.
  const again = { stage: "waiting", generation: undefined, run: undefined, returnsToComposer: false } as const
  changePrompt(messageId, { ...again, resendCount: resendCount + 1 })
  sendQueuedPrompt(sessionKey)
}
