import { setImmediate, setTimeout as wait } from "node:timers/promises"
import { setScriptedModel } from "../../models/choose-models.ts"
import { type Model, ModelError, type ModelPart } from "../../models/model.ts"
import { hold, type ScriptStep, testControl } from "./test-control.ts"

let runs = 0

/** Replaces the models with the test's scripted `turns`, while the control file has any. */
export const wrapModels = () => setScriptedModel(scriptedModel)

/** Each call takes the next turn. The last one repeats. */
function scriptedModel(): Model | undefined {
  const { turns } = testControl()
  if (!turns?.length) return undefined
  const steps = expand(turns[Math.min(runs++, turns.length - 1)]!)
  return {
    provider: "test",
    id: "script",
    // A reply ends after a tool call. The next request, with the tool's result, continues the same turn.
    async *reply(_request, signal) {
      for (let step = steps.shift(); step; step = steps.shift()) {
        // Lets other work run between the pieces, as a real provider's stream does.
        await setImmediate()
        yield* play(step, signal)
        if (step.stop) return yield { type: "finished", stopReason: step.stop }
        if (step.tool || step.plan) return yield { type: "finished", stopReason: "toolUse" }
      }
      yield { type: "finished", stopReason: "stop" }
    },
  }
}

function expand(steps: ScriptStep[]): ScriptStep[] {
  return steps.flatMap(step => {
    if (!step.repeat) return [step]
    return Array.from({ length: step.repeat }, (_, index) =>
      expand(numbered(step.steps ?? [], index + 1)),
    ).flat()
  })
}

const numbered = (steps: ScriptStep[], count: number): ScriptStep[] =>
  JSON.parse(JSON.stringify(steps).replaceAll("{n}", String(count)))

async function* play(step: ScriptStep, signal: AbortSignal): AsyncGenerator<ModelPart> {
  if (step.waitMs) await wait(step.waitMs, undefined, { signal })
  if (step.hold) await hold(step.hold, signal)
  if (step.stall)
    await new Promise((_, reject) => signal.addEventListener("abort", () => reject(signal.reason)))
  if (step.error) throw new ModelError("other", step.error.message, { code: step.error.code })
  if (step.thought) yield { type: "thought", delta: step.thought }
  if (step.text) yield { type: "text", delta: step.text }
  if (step.update) yield { type: "event", event: { type: "test acp update", update: step.update } }
  if (step.agent) yield { type: "event", event: { type: "test agent event", payload: step.agent } }
  if (step.exitAcp !== undefined)
    yield { type: "event", event: { type: "test acp exit", code: step.exitAcp } }
  if (step.plan) yield call("plan", Array.isArray(step.plan) ? { entries: step.plan } : step.plan)
  if (step.tool) yield call(step.tool.name, step.tool.input)
}

const call = (name: string, input: unknown): ModelPart => ({
  type: "tool call",
  name,
  arguments: input as Record<string, unknown>,
})
