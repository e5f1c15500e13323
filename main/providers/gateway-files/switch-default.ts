import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import { logger } from "../../core/logger.ts"
import { pinEmbeddedAgentRuntime } from "../../gateway/config/agent-runtime.ts"
import { updateGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { getBrantlixConfigPath } from "../../gateway/config/paths.ts"
import { backUpFile } from "../../gateway/config/quarantine-config.ts"
import { defaultModelRefFor } from "./default-model.ts"
import { type RefreshableGateway, scheduleGatewayRefresh } from "./gateway-refresh.ts"
import { ensureAnthropicMaxTokensAll } from "./max-tokens.ts"
import { isGatewayApiProtocol, providerEntries } from "./provider-entry.ts"
import { refreshRegistries, writeProvider } from "./sync-provider.ts"

/** Makes the account's model the gateway's default, used wherever no other was chosen. */
export async function reconcileProviderRuntime(
  account: ProviderAccount,
  gateway?: RefreshableGateway,
): Promise<void> {
  const modelRef = defaultModelRefFor(account)
  if (!modelRef) throw new Error(`"${account.label}" has no model yet`)
  for (const pass of maintenance) await runPass(pass)
  const { providerKey } = await writeProvider(account, modelRef)
  await refreshRegistries("default provider switch")
  scheduleGatewayRefresh(gateway, `Scheduling Gateway reload after provider switch to "${providerKey}"`, {
    onlyIfRunning: providerKey !== "openai-codex",
  })
}

interface MaintenancePass {
  done: string
  failed: string
  /** Returns the provider keys of the changed entries. */
  run(config: JsonObject): string[]
  beforeChange?(): Promise<void>
}

const maintenance: MaintenancePass[] = [
  {
    done: "Pruned invalid models.providers entries",
    failed: "prune invalid provider entries",
    run: pruneInvalidModelProviders,
    beforeChange: () => backUpFile(getBrantlixConfigPath()),
  },
  {
    done: "Pinned embedded agent runtime for models.providers entries",
    failed: "pin embedded agent runtime for provider entries",
    run: pinEmbeddedAgentRuntime,
  },
  {
    done: "Ensured anthropic-messages maxTokens for models.providers entries",
    failed: "ensure anthropic-messages maxTokens",
    run: ensureAnthropicMaxTokensAll,
  },
]

async function runPass({ done, failed, run, beforeChange }: MaintenancePass): Promise<void> {
  try {
    await updateGatewayConfigRaw(async config => {
      const keys = run(config)
      if (!keys.length) return false
      await beforeChange?.()
      logger.warn(`[provider-runtime] ${done} before switch: ${keys.join(", ")}`)
    })
  } catch (error) {
    logger.warn(`[provider-runtime] Failed to ${failed} before switch:`, error)
  }
}

/** Keeps an entry without a protocol, since the gateway has a default. */
function pruneInvalidModelProviders(config: JsonObject): string[] {
  const providers = providerEntries(config)
  const invalid = Object.keys(providers).filter(key => {
    const entry = providers[key]
    return !isPlainObject(entry) || (entry.api !== undefined && !isGatewayApiProtocol(entry.api))
  })
  for (const key of invalid) delete providers[key]
  return invalid
}
