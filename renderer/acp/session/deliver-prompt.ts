import {
  type AcpFailure,
  type AcpLoadResult,
  type AcpPromptResult,
  sessionNotLoaded,
  unknownAttachment,
} from "../../../common/host/chat.ts"
import { stageAgain } from "../../chat-view/composer/attachments/stage-again.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { adoptGeneration } from "./attachments.ts"
import { changeTimelineOf } from "./background-sessions.ts"
import { callChatHost } from "./call-host.ts"
import { failPrompt, finishPrompt } from "./finish-prompt.ts"
import { changePrompt, keepPrompt, outbox, promptsOf } from "./prompt-outbox.ts"
import { applyRun } from "./runs.ts"
import { getSession, isShownAndLoaded, setSession } from "./session-store.ts"
import { showPrompt } from "./show-prompt.ts"
import type { OutboxPrompt, PromptMedia } from "./types.ts"
import { withdrawPrompt } from "./withdrawn-prompts.ts"

/**
 * Sends a prompt to the session that the host has open. Settles when its turn ends, or when a recovery takes over.
 * Returns false if the composer has to take the prompt back.
 */
export async function deliverPrompt(prompt: OutboxPrompt, generation: number): Promise<boolean> {
  let sending = startAttempt(prompt, generation)
  let response = await send(sending)
  if (!response.success && response.error === sessionNotLoaded) {
    const reopened = await reopenSession(sending)
    if (reopened.success) {
      sending = startAttempt(prompt, getSession().generation)
      response = await send(sending)
    } else response = reopened
  }
  if (!response.success && response.error === unknownAttachment) {
    const attached = await restageMedia(prompt)
    if (attached.success) {
      sending = startAttempt({ ...prompt, media: attached.media }, sending.generation!)
      response = await send(sending)
    } else response = attached
  }
  return applyResponse(sending, response)
}

function startAttempt(prompt: OutboxPrompt, generation: number): OutboxPrompt {
  const { sessionKey, messageId } = prompt
  for (const other of promptsOf(sessionKey))
    if (other.messageId !== messageId) abandonPrompt(other, generation)
  const sending = keepPrompt({
    ...prompt,
    stage: "sent",
    generation,
    promptAttemptId: `prompt-attempt:${crypto.randomUUID()}`,
    startedAtMs: Date.now(),
    awaitsResponse: true,
    run: undefined,
    isFromTranscript: false,
  })
  changeTimelineOf(sending, timeline => showPrompt(timeline, sending))
  if (isShownAndLoaded(sessionKey, generation)) setSession({ error: null })
  return sending
}

/** Gives up on an earlier prompt: once the chat continues, that prompt can't be answered any more. */
function abandonPrompt(prompt: OutboxPrompt, generation: number): void {
  const { messageId, stage, sentAt, isFromTranscript } = prompt
  if (stage === "sent") changePrompt(messageId, { stage: "unclear", run: undefined })
  const wentBack = sentAt === undefined && !isFromTranscript
  if (wentBack && stage !== "withdrawn") withdrawPrompt(prompt, generation)
}

function send({ sessionKey, cwd, message, modelRef, media, messageId, promptAttemptId }: OutboxPrompt) {
  const prompt = { sessionKey, cwd, message, ...(modelRef && { modelRef }), ...(media && { media }) }
  const ask = () => hostApi.chat.sendAcpPrompt({ ...prompt, messageId, promptAttemptId })
  return callChatHost<AcpPromptResult>(ask, "ACP prompt failed")
}

/** Makes the agent's new process load the session. The transcript stays on screen. */
async function reopenSession({ sessionKey, generation = -1 }: OutboxPrompt): Promise<AcpLoadResult> {
  const refusal: AcpFailure = { success: false, error: sessionNotLoaded }
  const { workspaceRoot, cwd } = getSession()
  if (!isShownAndLoaded(sessionKey, generation) || !workspaceRoot || !cwd) return refusal
  const ask = () => hostApi.chat.loadAcpSession({ sessionKey, workspaceRoot, cwd })
  const response = await callChatHost(ask, "ACP session load failed")
  if (!isShownAndLoaded(sessionKey, generation)) return refusal
  if (response.success) adoptGeneration(response.generation)
  return response
}

/** Stages the files again: a restarted host no longer knows the copies, which are still on disk. */
async function restageMedia({
  media = [],
}: OutboxPrompt): Promise<{ success: true; media: PromptMedia[] } | AcpFailure> {
  const attach = async (file: PromptMedia) => {
    const { id: stagingId, stagedPath: filePath } = await stageAgain(file.filePath)
    return { ...file, stagingId, filePath }
  }
  try {
    return { success: true, media: await Promise.all(media.map(attach)) }
  } catch (error) {
    const text = errorMessage(error)
    return { success: false, error: text.startsWith("ENOENT") ? "chat:acp.filesGone" : text }
  }
}

function applyResponse({ messageId, promptAttemptId }: OutboxPrompt, response: AcpPromptResult): boolean {
  const prompt = outbox.get(messageId)
  if (!prompt || prompt.promptAttemptId !== promptAttemptId) return response.success
  changePrompt(messageId, { awaitsResponse: false })
  const { run, stage } = prompt
  // Meanwhile, a recovery has queued the prompt again: see `requeuePrompt`.
  if (stage === "waiting") return true
  // The run isn't over: recovery events will report its end.
  if (run && run.state !== "terminal") return response.success
  if (!run && response.success && response.recovery) applyRun(prompt, response.recovery)
  else if (response.success) finishPrompt(prompt)
  else return failPrompt(prompt, response)
  return true
}
