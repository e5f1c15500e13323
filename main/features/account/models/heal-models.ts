import { parseModelRef } from "../../../../common/model-refs.ts"
import { platformProviderKey } from "../../../../common/platform-account.ts"
import { logger } from "../../../core/logger.ts"
import { getAgentsSnapshot } from "../../agents/read-snapshot.ts"
import { updateAgentModel } from "../../agents/update-agent.ts"
import { healSessionModelOverrides, type IsKnownProvider } from "./heal-sessions.ts"
import { listKnownProviderKeys } from "./known-providers.ts"

/** Chats and agents that name a provider which nobody knows any more could not answer. */
export async function healModelChoices(): Promise<void> {
  const known = await listKnownProviderKeys()
  await clearChoices(key => known.has(key))
}

/** After signing out the platform's models answer nobody. */
export const forgetPlatformModels = () => clearChoices(key => key !== platformProviderKey)

async function clearChoices(isKnown: IsKnownProvider): Promise<void> {
  try {
    for (const { id, overrideModelRef } of (await getAgentsSnapshot()).agents) {
      const provider = parseModelRef(overrideModelRef)?.providerKey
      if (!provider || isKnown(provider)) continue
      await updateAgentModel(id, null)
      logger.info(`[api-key] cleared stale model override "${overrideModelRef}" on agent "${id}"`)
    }
  } catch (error) {
    logger.warn("[api-key] failed to reconcile agent model overrides", error)
  }
  const { filesUpdated, sessionsUpdated } = await healSessionModelOverrides(isKnown)
  if (!sessionsUpdated) return
  const counts = `files=${filesUpdated}, sessions=${sessionsUpdated}`
  logger.info(`[api-key] cleared stale session model overrides (${counts})`)
}
