import { deletingSessions } from "../../chat-state/sessions/session-tracking.ts"
import { setTimeline } from "./attachments.ts"
import { changeTimelineOf } from "./background-sessions.ts"
import { deliverPrompt } from "./deliver-prompt.ts"
import { changePrompt, forgetPrompt, keepPrompt, outbox, promptAt, promptsOf } from "./prompt-outbox.ts"
import { isReplyGoing } from "./prompt-view.ts"
import { getSession, setSession } from "./session-store.ts"
import { showPrompt } from "./show-prompt.ts"
import { trace } from "./trace.ts"
import type { AcpPrompt, OutboxPrompt } from "./types.ts"
import { userMessages } from "./unknown-run.ts"
import { showUnsentToast } from "./unsent-toast.ts"
import { withdrawPrompt } from "./withdrawn-prompts.ts"

export async function sendPrompt(prompt: AcpPrompt): Promise<boolean> {
  const messageId =
    prompt.messageId ?? findFailedDuplicate(prompt)?.messageId ?? `user:${crypto.randomUUID()}`
  return submit({ ...prompt, messageId, sentAt: Date.now(), stage: "waiting", returnsToComposer: true })
}

export async function retryPrompt(messageId: string): Promise<boolean> {
  const prompt = outbox.get(messageId)
  if (prompt?.stage !== "failed") return false
  return submit({
    ...prompt,
    sentAt: prompt.sentAt ?? Date.now(),
    stage: "waiting",
    returnsToComposer: false,
  })
}

/** Hides a failed prompt. One that the agent never got would otherwise be shown at the end of its chat forever. */
export function dismissPrompt(messageId: string): void {
  const prompt = outbox.get(messageId)
  if (prompt?.stage !== "failed") return
  // Without a time, the chat doesn't count as unanswered.
  changePrompt(messageId, { sentAt: undefined })
  withdrawPrompt(prompt, getSession().generation)
  // The banner above the chat may report the same failure.
  if (getSession().error === prompt.error) setSession({ error: null })
}

/**
 * Finds the last prompt if it failed or was rejected, and has the same content. With the same id, the gateway doesn't
 * store it twice.
 */
function findFailedDuplicate({ sessionKey, message, media = [] }: AcpPrompt): OutboxPrompt | undefined {
  const last = promptsOf(sessionKey).at(-1)
  const ids = (files: typeof media = []) => files.map(({ stagingId }) => stagingId).join()
  // The outbox no longer has answered prompts, which may have followed a failed one.
  const hasFailed = last?.stage === "failed" && userMessages().at(-1)?.messageId === last.messageId
  const isRefused = last?.stage === "returned" || hasFailed
  return isRefused && last.message === message && ids(last.media) === ids(media) ? last : undefined
}

async function submit(prompt: OutboxPrompt): Promise<boolean> {
  const { sessionKey, messageId } = prompt
  const { activeSessionKey, loading, generation } = getSession()
  if (activeSessionKey !== sessionKey) return false
  if (promptAt(sessionKey, "waiting")) {
    setSession({ error: "chat:acp.queueFull" })
    trace("prompt:queue_full", "prompt", { sessionKey, generation }, { messageId })
    return false
  }
  if (loading) return new Promise(onSettled => enqueuePrompt({ ...prompt, generation: undefined, onSettled }))
  if (!isBusy(sessionKey)) return deliver(prompt, generation)
  enqueuePrompt({ ...prompt, generation, returnsToComposer: false })
  return true
}

/** Whether a reply is running, or the host has yet to respond to a prompt. */
const isBusy = (sessionKey: string) =>
  promptsOf(sessionKey).some(one => one.awaitsResponse || isReplyGoing(one))

function enqueuePrompt(prompt: OutboxPrompt): void {
  const { sessionKey, messageId } = prompt
  const { generation, timeline } = getSession()
  // A repeated prompt becomes the newest one.
  forgetPrompt(messageId)
  keepPrompt(prompt)
  setTimeline(showPrompt(timeline, prompt, { queued: true }), { error: null })
  trace("prompt:queued", "prompt", { sessionKey, generation }, { messageId })
}

/**
 * Sends the queued prompt if its session is shown and idle. If another session is shown, the prompt may fail instead:
 * see `failQueuedPrompt`.
 */
export function sendQueuedPrompt(sessionKey: string): void {
  const { activeSessionKey, loading, cancelling, generation } = getSession()
  if (activeSessionKey !== sessionKey) failQueuedPrompt(sessionKey)
  else if (!loading && !cancelling) sendQueuedPromptOf(sessionKey, generation)
}

/** Sends the queued prompt if its session is idle. The host must have the session open; the page needn't show it. */
export function sendQueuedPromptOf(sessionKey: string, generation: number): void {
  const prompt = promptAt(sessionKey, "waiting")
  // Deleting a chat ends its reply. The next prompt would create the chat again.
  if (deletingSessions.has(sessionKey)) return
  if (!prompt || isBusy(sessionKey) || (prompt.generation ?? generation) !== generation) return
  trace("prompt:dequeued", "prompt", { sessionKey, generation }, { messageId: prompt.messageId })
  deliver(prompt, generation).catch(error => console.error("A waiting prompt could not be sent:", error))
}

async function deliver(prompt: OutboxPrompt, generation: number): Promise<boolean> {
  const isAccepted = await deliverPrompt(prompt, generation)
  prompt.onSettled?.(isAccepted)
  sendQueuedPrompt(prompt.sessionKey)
  return isAccepted
}

/** Marks the queued prompt as failed if the reply before it has ended while another chat is shown. */
function failQueuedPrompt(sessionKey: string): void {
  const prompt = promptAt(sessionKey, "waiting")
  // Without a generation, it is sent when its chat is loaded.
  if (prompt?.generation === undefined || isBusy(sessionKey)) return
  // A chat that is being deleted needs no notice of its unsent prompt.
  if (deletingSessions.has(sessionKey)) return
  changeTimelineOf(prompt, timeline => showPrompt(timeline, prompt))
  changePrompt(prompt.messageId, { stage: "failed", error: "chat:acp.promptRetryFailed" })
  showUnsentToast(prompt)
}
