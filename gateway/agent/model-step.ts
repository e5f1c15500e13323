import { log } from "../config/log.ts"
import { knownFeatures } from "../features/known.ts"
import { type Model, ModelError, type ModelRequest, type RequestMessage } from "../models/model.ts"
import { declarations } from "../tools/index.ts"
import type { ActiveRun } from "./active-run.ts"
import { askPatiently } from "./ask-patiently.ts"
import { compact, tryToCompact } from "./compaction.ts"
import { readConversation } from "./conversation.ts"
import { isNearlyFull } from "./fullness.ts"
import { instructionsFor } from "./instructions.ts"
import { mayPass } from "./patience.ts"
import { type Reply, readReply } from "./reply.ts"
import { keepCutReply } from "./run-end.ts"
import { tellStandIn } from "./wait-shown.ts"

/** The first can leave the turn at work as it is, and that alone be too long. */
const mostSummaries = 2

/**
 * Asks the first of the models; one that fails is asked again where that can help, and then leaves the list to the
 * next. Words that were shown stay, and the model goes on from them. `note` is for the model alone.
 */
export async function nextReply(run: ActiveRun, models: Model[], note?: string): Promise<Reply> {
  let first: unknown
  for (;;) {
    const model = models[0]!
    run.waitsFor = "model"
    try {
      return await replyOf(run, model, models.length > 1, note)
    } catch (error) {
      run.stop.signal.throwIfAborted()
      if (!mayAskAgain(run, error)) throw error
      first ??= error
      if (models.length === 1) throw first
      log.info(`Run ${run.runId}: ${model.provider}/${model.id} failed, trying the next model`)
      keepCutReply(run, { stopReason: "aborted" })
      models.shift()
      tellStandIn(run, models[0]!, error.message)
    } finally {
      run.waitsFor = undefined
    }
  }
}

/** A full disk, for instance, is no model's fault. And a reply that was refused in its middle is not begun anew. */
const mayAskAgain = (run: ActiveRun, error: unknown): error is ModelError =>
  error instanceof ModelError && (mayPass(error) || !run.draft?.content.length)

async function replyOf(run: ActiveRun, model: Model, hasSpare: boolean, note?: string): Promise<Reply> {
  let summaries = 0
  if (isNearlyFull(run.sessionKey, model) && (await tryToCompact(run, model, hasSpare))) summaries = 1
  let tools = run.isGuest ? [] : declarations(run.origin)
  for (;;) {
    try {
      const answer = () => readReply(run, model, requestFor(run, tools, note))
      return await askPatiently(run, hasSpare, answer)
    } catch (error) {
      run.stop.signal.throwIfAborted()
      if (!mayAskAgain(run, error)) throw error
      if (error.kind === "context" && summaries++ < mostSummaries) await compact(run, model, hasSpare)
      else if (error.kind === "no tools" && tools.length) tools = []
      else throw error
    }
  }
}

/** Adds to the user's words what features have to say about them. */
function addTo(messages: RequestMessage[], run: ActiveRun): RequestMessage[] {
  const additions = knownFeatures().flatMap(({ addition }) => addition ?? [])
  if (run.isGuest || !additions.length) return messages
  return messages.map(message => {
    if (message.role !== "user") return message
    const prompt = message.content.map(block => (block.type === "text" ? block.text : "")).join("\n")
    const added = additions.flatMap(add => add(prompt, run) || [])
    if (!added.length) return message
    const content = [...message.content, ...added.map(text => ({ type: "text" as const, text }))]
    return { ...message, content }
  })
}

function requestFor(run: ActiveRun, tools: ModelRequest["tools"], note?: string): ModelRequest {
  const messages = addTo(readConversation(run.sessionKey), run)
  const last = messages.at(-1)?.role
  // Models answer somebody else's words, not their own.
  const text =
    last === "assistant"
      ? "Your last reply was cut off. Go on exactly where it stopped, without repeating anything."
      : note
  if (text)
    messages.push({ role: "user", id: "note", timestamp: Date.now(), content: [{ type: "text", text }] })
  return {
    instructions: instructionsFor(run, tools.length > 0),
    messages,
    tools,
    mayStaySilent: last !== "user",
  }
}
