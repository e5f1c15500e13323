import i18next from "i18next"
import { setTimeline } from "./attachments.ts"
import { deliverPrompt } from "./deliver-prompt.ts"
import { forgetPrompt, keepPrompt, keptPrompts, type SentPrompt } from "./kept-prompts.ts"
import { currentAttempts, openSends, queuedPrompts } from "./memory.ts"
import { showPrompt } from "./prompt-echo.ts"
import { isRunActive } from "./run-state.ts"
import { getSession, setSession } from "./state.ts"
import { trace } from "./trace.ts"
import type { AcpPrompt } from "./types.ts"

export async function sendPrompt(prompt: AcpPrompt): Promise<boolean> {
  return submit({ ...prompt, messageId: prompt.messageId ?? `user:${crypto.randomUUID()}` }, false)
}

/** Sends a prompt again that is shown as failed. */
export async function retryPrompt(messageId: string): Promise<boolean> {
  const prompt = keptPrompts.get(messageId)
  if (!prompt || getSession().promptDeliveries[messageId]?.status !== "failed") return false
  return submit(prompt, true)
}

/** Until a session is loaded nothing can be sent in it. */
const accepts = (sessionKey: string) => {
  const { activeSessionKey, loading } = getSession()
  return activeSessionKey === sessionKey && !loading
}

async function submit(prompt: SentPrompt, isRepeated: boolean): Promise<boolean> {
  const { sessionKey } = prompt
  if (!accepts(sessionKey)) return false
  const { sending, recovery } = getSession()
  if (sending || isRunActive(recovery)) return queuePrompt(prompt)
  const isAccepted = await deliverPrompt(prompt, isRepeated)
  dequeuePrompt(sessionKey)
  return isAccepted
}

/** One prompt may wait for the reply to end. */
function queuePrompt(prompt: SentPrompt): boolean {
  const { sessionKey, messageId } = prompt
  const { generation, timeline, promptDeliveries } = getSession()
  const place = { sessionKey, generation }
  if (queuedPrompts.has(sessionKey)) {
    setSession({ error: i18next.t("chat:acp.queueFull") })
    trace("prompt:queue_full", "prompt", place, { messageId })
    return false
  }
  keepPrompt(prompt)
  queuedPrompts.set(sessionKey, { prompt, generation })
  trace("prompt:queued", "prompt", place, { messageId })
  setTimeline(showPrompt(timeline, prompt, { queued: true }), {
    error: null,
    promptDeliveries: { ...promptDeliveries, [messageId]: { status: "queued" } },
  })
  return true
}

/** Sends what waits in the session, once the session is shown and nothing runs in it. */
export function dequeuePrompt(sessionKey: string): void {
  const queued = queuedPrompts.get(sessionKey)
  const { sending, cancelling, recovery, generation } = getSession()
  if (!queued || !accepts(sessionKey) || queued.generation !== generation) return
  if (sending || cancelling || isRunActive(recovery) || openSends.has(sessionKey)) return
  const { prompt } = queued
  queuedPrompts.delete(sessionKey)
  trace("prompt:dequeued", "prompt", { sessionKey, generation }, { messageId: prompt.messageId })
  submit(prompt, true).catch(error => console.error("A queued prompt could not be sent:", error))
}

/**
 * A session that was loaded anew knows nothing of the prompts that the agent never got. They are shown again: one that
 * is still to be sent, the others for the user to repeat.
 */
export function restorePrompts(sessionKey: string): void {
  if (queuedPrompts.get(sessionKey)?.generation !== getSession().generation) queuedPrompts.delete(sessionKey)
  const waiting = queuedPrompts.get(sessionKey)?.prompt.messageId
  const failed = { status: "failed", error: i18next.t("chat:acp.promptRetryFailed") } as const
  for (const prompt of [...keptPrompts.values()].filter(kept => kept.sessionKey === sessionKey)) {
    const { messageId } = prompt
    const { timeline, promptDeliveries } = getSession()
    if (currentAttempts.get(sessionKey)?.messageId === messageId || promptDeliveries[messageId]) continue
    if (timeline.segmentCounts.has(messageId)) {
      forgetPrompt(messageId)
      continue
    }
    const queued = messageId === waiting
    const delivery = queued ? ({ status: "queued" } as const) : failed
    setTimeline(showPrompt(timeline, prompt, { queued }), {
      promptDeliveries: { ...promptDeliveries, [messageId]: delivery },
    })
  }
}
