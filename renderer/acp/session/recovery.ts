import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import { lastReplies } from "../../chat-state/history/last-replies.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { backgroundSessions, changeTimelineOf } from "./background.ts"
import { changePrompt, keptPrompts, promptAt } from "./kept-prompts.ts"
import { showPrompt } from "./prompt-echo.ts"
import { sendWaitingPrompt } from "./prompts.ts"
import { isRunActive } from "./run-state.ts"
import { applyRun } from "./runs.ts"
import { getSession } from "./state.ts"
import type { KeptPrompt } from "./types.ts"
import { holdEvents } from "./updates.ts"

/** Takes the host's report on the run of a prompt. */
export function applyRecoveryEnvelope(report: AcpRunRecoveryEnvelope): void {
  const { sessionKey } = report
  // What came before it may be held too.
  if (!backgroundSessions.has(sessionKey) && holdEvents([{ kind: "recovery", envelope: report }])) return
  const prompt = findPrompt(report)
  if (!prompt) return
  if (isLost(report) && (prompt.resendings ?? 0) < mostResendings) {
    sendAgain(prompt, report).catch(error => console.error("A prompt could not be looked for:", error))
    return
  }
  applyRun(prompt, report)
  if (!isRunActive(report)) sendWaitingPrompt(sessionKey)
}

/** A report on an attempt that a newer one has replaced concerns none. */
function findPrompt(report: AcpRunRecoveryEnvelope): KeptPrompt | undefined {
  const prompt = promptAt(report.sessionKey, "sent")
  if (prompt?.generation !== report.generation) return undefined
  const { messageId, promptAttemptId } = prompt
  // Begun by an earlier page: its place is all that is known for sure.
  if (!promptAttemptId) return prompt
  // The host leaves the attempt's id out when it never got one.
  const isSame = (report.promptAttemptId ?? promptAttemptId) === promptAttemptId
  return isSame && report.messageId === messageId ? prompt : undefined
}

const recentMessages = 100
/** A process that dies of this very prompt must not get it for ever. */
const mostResendings = 3

/** The gateway knows nothing of the run, or could not be asked. Nobody can confirm anything then. */
const isLost = ({ state, reason = "" }: AcpRunRecoveryEnvelope) =>
  state === "blocked" && /^recovery_(not_found|failed)/.test(reason)

/**
 * The prompt may have been on its way when a process died. Sent again under the same message id it is answered once,
 * whatever the gateway has of it and its reply.
 */
async function sendAgain(prompt: KeptPrompt, report: AcpRunRecoveryEnvelope): Promise<void> {
  const { sessionKey, messageId, promptAttemptId } = prompt
  const history = await hostApi.sessions
    .history({ sessionKey, limit: recentMessages })
    .catch(() => ({ success: false }) as const)
  const current = keptPrompts.get(messageId)
  if (current?.stage !== "sent" || current.promptAttemptId !== promptAttemptId) return
  const reply = history.success ? lastReplies(history.messages).get(messageId) : undefined
  if (reply?.stopReason === "stop") {
    applyRun(current, { ...report, state: "terminal", reason: undefined })
    sendWaitingPrompt(sessionKey)
  } else repeat(current)
}

/** The user confirms that the shown chat's run goes on, whatever a command that was cut off has done. */
export function continueRun(): void {
  const { activeSessionKey } = getSession()
  const prompt = activeSessionKey && promptAt(activeSessionKey, "sent")
  if (prompt && prompt.run?.state === "blocked") repeat(prompt)
}

function repeat(prompt: KeptPrompt): void {
  const { sessionKey, messageId, resendings = 0 } = prompt
  changeTimelineOf(prompt, timeline => showPrompt(timeline, prompt, { queued: true }))
  // Also when its chat is shown again only later.
  const again = { stage: "waiting", generation: undefined, run: undefined, goesBack: false } as const
  changePrompt(messageId, { ...again, resendings: resendings + 1 })
  sendWaitingPrompt(sessionKey)
}
