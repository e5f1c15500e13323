import { ensureAnthropicMaxTokensAll } from "../../providers/gateway-files/max-tokens.ts"
import { pinEmbeddedAgentRuntime } from "../config/agent-runtime.ts"
import type { Rule } from "./rule.ts"

export const pinAgentRuntimes: Rule = (config, say) => {
  const pinned = pinEmbeddedAgentRuntime(config)
  if (pinned.length > 0) {
    say(`Pinned embedded agent runtime for models.providers entries: ${pinned.join(", ")}`)
  }
}

export const fillTokenLimits: Rule = config => ensureAnthropicMaxTokensAll(config)
