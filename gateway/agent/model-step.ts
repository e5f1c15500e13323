import { setTimeout as wait } from "node:timers/promises"
import { log } from "../config/log.ts"
import { type Model, ModelError, type ModelRequest } from "../models/model.ts"
import { declarations } from "../tools/index.ts"
import type { ActiveRun } from "./active-run.ts"
import { compact, isNearlyFull } from "./compaction.ts"
import { readConversation } from "./conversation.ts"
import { instructionsFor } from "./instructions.ts"
import { type Reply, readReply } from "./reply.ts"

const retries = 2
const longestPause = 60_000

/**
 * Asks the first of the models; one that fails before its first word is asked again where that can help, and
 * then leaves the list to the next. Once something was shown a failure is final.
 */
export async function nextReply(run: ActiveRun, models: Model[]): Promise<Reply> {
  let first: unknown
  for (;;) {
    const model = models[0]!
    run.waitsFor = "model"
    try {
      return await askPatiently(run, model)
    } catch (error) {
      run.stop.signal.throwIfAborted()
      // A full disk, for instance, is no model's fault.
      if (run.draft?.content.length || !(error instanceof ModelError)) throw error
      first ??= error
      if (models.length === 1) throw first
      log.info(`Run ${run.runId}: ${model.provider}/${model.id} failed, trying the next model`)
      models.shift()
    } finally {
      run.waitsFor = undefined
    }
  }
}

async function askPatiently(run: ActiveRun, model: Model): Promise<Reply> {
  let shortened = false
  if (isNearlyFull(run.sessionKey, model)) {
    shortened = await compact(run, model).then(
      () => true,
      error => {
        run.stop.signal.throwIfAborted()
        log.error(`Run ${run.runId}: the chat could not be summarised: ${error.message}`)
        return false
      },
    )
  }
  let tools = declarations()
  for (let failures = 0; ; ) {
    try {
      return await readReply(run, model, requestFor(run, tools))
    } catch (error) {
      run.stop.signal.throwIfAborted()
      if (run.draft?.content.length || !(error instanceof ModelError)) throw error
      if (error.kind === "context" && !shortened) {
        shortened = true
        await compact(run, model).catch(() => {
          throw error
        })
      } else if (error.kind === "no tools" && tools.length) {
        tools = []
      } else if ((error.kind === "busy" || error.kind === "unreachable") && failures < retries) {
        failures++
        const pause = error.retryAfter ?? 500 * 3 ** (failures - 1)
        if (pause > longestPause) throw error
        await wait(pause, undefined, { signal: run.stop.signal })
      } else throw error
    }
  }
}

function requestFor(run: ActiveRun, tools: ModelRequest["tools"]): ModelRequest {
  const messages = readConversation(run.sessionKey)
  // A reply that was cut: models answer somebody else's words, not their own.
  if (messages.at(-1)?.role === "assistant") {
    const text = "Your last reply was cut off. Go on exactly where it stopped, without repeating anything."
    messages.push({ role: "user", id: "go-on", timestamp: Date.now(), content: [{ type: "text", text }] })
  }
  return { instructions: instructionsFor(run, tools.length > 0), messages, tools }
}
