import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { valueAt } from "./object-path.ts"

/**
 * Pins OpenAI's providers to the gateway's embedded agent, for gateway versions that would otherwise run them with
 * their maker's own program. Returns the changed keys.
 */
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
