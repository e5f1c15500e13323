import { log } from "../core/log.ts"
import { knownFeatures } from "../features/registry.ts"
import {
  type Model,
  ModelError,
  type ModelRequest,
  type RequestMessage,
  referenceTo,
} from "../models/model.ts"
import { textIn } from "../protocol/messages.ts"
import { toolDeclarations } from "../tools/index.ts"
import type { ActiveRun } from "./active-run.ts"
import { askWithRetry } from "./ask-with-retry.ts"
import { compact, tryToCompact } from "./compaction.ts"
import { isNearlyFull } from "./context-usage.ts"
import { readConversation } from "./conversation.ts"
import { notifyFallback } from "./pause-before-retry.ts"
import { isTransient } from "./retry-policy.ts"
import { saveInterruptedReply } from "./run-end.ts"
import { type Reply, streamReply } from "./stream-reply.ts"
import { buildSystemPrompt } from "./system-prompt.ts"

/** The first summary may cover only the older turns, and the current turn can be too long by itself. */
const maxSummaries = 2

/**
 * Asks the first model, with retries. If it keeps failing, removes it from `models` and falls back to the next one,
 * which continues the text that was already shown. Only the model sees `note`.
 */
export async function nextReply(run: ActiveRun, models: Model[], note?: string): Promise<Reply> {
  let firstError: unknown
  for (;;) {
    const model = models[0]!
    run.waitsFor = "model"
    try {
      return await askModel(run, model, models.length > 1, note)
    } catch (error) {
      run.abortController.signal.throwIfAborted()
      if (!isRecoverable(run, error)) throw error
      firstError ??= error
      if (models.length === 1) throw firstError
      log.info(`Run ${run.runId}: ${referenceTo(model)} failed, trying the next model`)
      saveInterruptedReply(run, { stopReason: "aborted" })
      models.shift()
      notifyFallback(run, models[0]!, error.message)
    } finally {
      run.waitsFor = undefined
    }
  }
}

/**
 * Whether another request can help: not if the error isn't the model's, such as a full disk, nor if a reply was refused
 * after its first words.
 */
const isRecoverable = (run: ActiveRun, error: unknown): error is ModelError =>
  error instanceof ModelError && (isTransient(error) || !run.draft?.content.length)

async function askModel(run: ActiveRun, model: Model, hasFallback: boolean, note?: string): Promise<Reply> {
  let summaryCount = 0
  if (isNearlyFull(run.sessionKey, model) && (await tryToCompact(run, model, hasFallback))) summaryCount = 1
  let tools = run.isGuest ? [] : toolDeclarations(run.origin)
  for (;;) {
    try {
      const sendRequest = () => streamReply(run, model, requestFor(run, tools, note))
      return await askWithRetry(run, hasFallback, sendRequest)
    } catch (error) {
      run.abortController.signal.throwIfAborted()
      if (!isRecoverable(run, error)) throw error
      if (error.kind === "context" && summaryCount++ < maxSummaries) await compact(run, model, hasFallback)
      else if (error.kind === "no tools" && tools.length) tools = []
      else throw error
    }
  }
}

/** Appends to the user's messages what features add to them, such as a chosen skill. */
function addPromptAdditions(messages: RequestMessage[], run: ActiveRun): RequestMessage[] {
  const additions = knownFeatures().flatMap(({ promptAddition }) => promptAddition ?? [])
  if (run.isGuest || !additions.length) return messages
  return messages.map(message => {
    if (message.role !== "user") return message
    const prompt = textIn(message.content)
    const added = additions.flatMap(add => add(prompt, run) || [])
    if (!added.length) return message
    const content = [...message.content, ...added.map(text => ({ type: "text" as const, text }))]
    return { ...message, content }
  })
}

function requestFor(run: ActiveRun, tools: ModelRequest["tools"], note?: string): ModelRequest {
  const messages = addPromptAdditions(readConversation(run.sessionKey), run)
  const last = messages.at(-1)?.role
  // A model continues only after a message that isn't its own.
  const text =
    last === "assistant"
      ? "Your last reply was cut off. Go on exactly where it stopped, without repeating anything."
      : note
  if (text)
    messages.push({ role: "user", id: "note", timestamp: Date.now(), content: [{ type: "text", text }] })
  return {
    instructions: buildSystemPrompt(run, tools.length > 0),
    messages,
    tools,
    allowsEmptyReply: last !== "user",
  }
}
