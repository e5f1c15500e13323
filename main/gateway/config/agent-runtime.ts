import { isPlainObject, type JsonObject } from "../../core/plain-object.ts"
import { valueAt } from "./object-path.ts"

/** These two would otherwise be run by a program of their maker's. Answers the keys that it changed. */
export function pinEmbeddedAgentRuntime(config: JsonObject): string[] {
  return ["openai", "openai-codex"].filter(key => {
    const provider = valueAt(config, `models.providers.${key}`)
    if (!isPlainObject(provider) || hasRuntime(provider)) return false
    provider.agentRuntime = { id: "pi" }
    return true
  })
}

function hasRuntime({ agentRuntime }: JsonObject): boolean {
  return isPlainObject(agentRuntime) && typeof agentRuntime.id === "string" && agentRuntime.id.trim() !== ""
}
