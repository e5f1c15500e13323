import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import { changeSession, changeTimelineOf, forgetBackground } from "./background-sessions.ts"
import { cancelOpenPermissions } from "./permission-items.ts"
import { changePrompt, forgetPrompt, outbox } from "./prompt-outbox.ts"
import { isRunActive, isRunInterrupted } from "./run-state.ts"
import { getSession, setSession } from "./session-store.ts"
import { trace } from "./trace.ts"
import { supplementTurn } from "./transcript/supplement.ts"
import type { OutboxPrompt } from "./types.ts"

/** Applies a report on the run of a prompt: it is being recovered, running, blocked or over. */
export function applyRun({ messageId }: OutboxPrompt, run: AcpRunRecoveryEnvelope): void {
  const prompt = outbox.get(messageId)
  // A run that needs the user's confirmation doesn't continue automatically.
  if (!prompt || (prompt.run?.state === "blocked" && isRunActive(run))) return
  if (!isRunActive(run)) finishTiming(prompt)
  changePrompt(messageId, { run })
  // The host has withdrawn the run's questions. The agent repeats those that still matter.
  const shownWhere = run.state === "running" ? undefined : changeTimelineOf(prompt, cancelOpenPermissions)
  if (run.state === "terminal") endRun(prompt, run)
  // If the host has yet to respond to the prompt, `finishPrompt` does this.
  if (shownWhere === "shown" && !isRunActive(run) && !prompt.awaitsResponse) {
    supplementTurn({ sessionKey: prompt.sessionKey, generation: getSession().generation }, messageId)
  }
}

function endRun(prompt: OutboxPrompt, run: AcpRunRecoveryEnvelope): void {
  const { sessionKey, messageId, awaitsResponse, onRunEnd } = prompt
  if (isRunInterrupted(run)) {
    // Most reasons are codes, some are messages.
    const error = run.reason?.includes(" ") ? run.reason : "chat:acp.runCancelled"
    const { activeSessionKey, cancelling } = getSession()
    changePrompt(messageId, { stage: "failed", error, run: undefined })
    trace("prompt:cancelled", "prompt", run, { messageId })
    // A user who has just stopped the reply needs no error.
    if (activeSessionKey === sessionKey && !cancelling) setSession({ error })
  } else if (!awaitsResponse) forgetPrompt(messageId)
  // Until the host has responded to the prompt, a load continues from the background copy.
  if (!awaitsResponse) forgetBackground(prompt)
  onRunEnd?.()
}

export function finishTiming(prompt: OutboxPrompt): void {
  const { messageId, startedAtMs = Date.now() } = prompt
  const durationMs = Math.max(0, Date.now() - startedAtMs)
  const timing = { source: "live", status: "complete", durationMs } as const
  changeSession(prompt, ({ turnTimingsByUserMessageId: timings }) => ({
    turnTimingsByUserMessageId: { ...timings, [messageId]: timing },
  }))
}
