import { deletingSessions } from "../../chat-state/sessions/memory.ts"
import { setTimeline } from "./attachments.ts"
import { changeTimelineOf } from "./background.ts"
import { deliverPrompt } from "./deliver-prompt.ts"
import { changePrompt, forgetPrompt, keepPrompt, keptPrompts, promptAt, promptsOf } from "./kept-prompts.ts"
import { showPrompt } from "./prompt-echo.ts"
import { isReplyGoing } from "./prompt-view.ts"
import { getSession, setSession } from "./state.ts"
import { trace } from "./trace.ts"
import type { AcpPrompt, KeptPrompt } from "./types.ts"
import { tellUnsent } from "./unsent-notice.ts"

export async function sendPrompt(prompt: AcpPrompt): Promise<boolean> {
  const messageId = prompt.messageId ?? findRefused(prompt)?.messageId ?? `user:${crypto.randomUUID()}`
  return submit({ ...prompt, messageId, sentAt: Date.now(), stage: "waiting", goesBack: true })
}

/** Sends a prompt again that is shown as failed. */
export async function retryPrompt(messageId: string): Promise<boolean> {
  const prompt = keptPrompts.get(messageId)
  if (prompt?.stage !== "failed") return false
  return submit({ ...prompt, sentAt: prompt.sentAt ?? Date.now(), stage: "waiting", goesBack: false })
}

/** The same words once more after they were refused: the gateway has them already, and shall not have them twice. */
function findRefused({ sessionKey, message, media = [] }: AcpPrompt): KeptPrompt | undefined {
  const last = promptsOf(sessionKey).at(-1)
  const ids = (files: typeof media = []) => files.map(({ stagingId }) => stagingId).join()
  const isRefused = last?.stage === "returned" || last?.stage === "failed"
  return isRefused && last.message === message && ids(last.media) === ids(media) ? last : undefined
}

async function submit(prompt: KeptPrompt): Promise<boolean> {
  const { sessionKey, messageId } = prompt
  const { activeSessionKey, loading, generation } = getSession()
  if (activeSessionKey !== sessionKey) return false
  if (promptAt(sessionKey, "waiting")) {
    setSession({ error: "chat:acp.queueFull" })
    trace("prompt:queue_full", "prompt", { sessionKey, generation }, { messageId })
    return false
  }
  if (loading) return new Promise(onSettled => wait({ ...prompt, generation: undefined, onSettled }))
  if (!isBusy(sessionKey)) return deliver(prompt, generation)
  wait({ ...prompt, generation, goesBack: false })
  return true
}

/** A reply runs, or the host hasn't yet answered the prompt before. */
const isBusy = (sessionKey: string) => promptsOf(sessionKey).some(one => one.isOpen || isReplyGoing(one))

function wait(prompt: KeptPrompt): void {
  const { sessionKey, messageId } = prompt
  const { generation, timeline } = getSession()
  // One that is repeated is the newest again.
  forgetPrompt(messageId)
  keepPrompt(prompt)
  setTimeline(showPrompt(timeline, prompt, { queued: true }), { error: null })
  trace("prompt:queued", "prompt", { sessionKey, generation }, { messageId })
}

/** Sends what waits in the session, once the session is shown and nothing runs in it. */
export function sendWaitingPrompt(sessionKey: string): void {
  const { activeSessionKey, loading, cancelling, generation } = getSession()
  if (activeSessionKey !== sessionKey) giveUpWaiting(sessionKey)
  else if (!loading && !cancelling) sendWaitingUnder(sessionKey, generation)
}

/** The same for a session that the host has open, whether the page shows it or not. */
export function sendWaitingUnder(sessionKey: string, generation: number): void {
  const prompt = promptAt(sessionKey, "waiting")
  // A chat's reply ends when it is deleted. The next prompt would bring the chat back.
  if (deletingSessions.has(sessionKey)) return
  if (!prompt || isBusy(sessionKey) || (prompt.generation ?? generation) !== generation) return
  trace("prompt:dequeued", "prompt", { sessionKey, generation }, { messageId: prompt.messageId })
  deliver(prompt, generation).catch(error => console.error("A waiting prompt could not be sent:", error))
}

async function deliver(prompt: KeptPrompt, generation: number): Promise<boolean> {
  const isAccepted = await deliverPrompt(prompt, generation)
  prompt.onSettled?.(isAccepted)
  sendWaitingPrompt(prompt.sessionKey)
  return isAccepted
}

/** The reply has ended behind another chat, and what waits is sent only while its own is shown. */
function giveUpWaiting(sessionKey: string): void {
  const prompt = promptAt(sessionKey, "waiting")
  // Without a number it goes out when its chat is loaded.
  if (prompt?.generation === undefined || isBusy(sessionKey)) return
  // A chat's reply also ends when it is deleted.
  if (deletingSessions.has(sessionKey)) return
  changeTimelineOf(prompt, timeline => showPrompt(timeline, prompt))
  changePrompt(prompt.messageId, { stage: "failed", error: "chat:acp.promptRetryFailed" })
  tellUnsent(prompt)
}
