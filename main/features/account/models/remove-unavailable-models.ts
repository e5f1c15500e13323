import { parseModelRef } from "../../../../common/model-refs.ts"
import { platformProviderKey } from "../../../../common/platform-account.ts"
import { logger } from "../../../core/logger.ts"
import { getAgentsSnapshot } from "../../agents/read-snapshot.ts"
import { updateAgentModel } from "../../agents/update-agent.ts"
import { listKnownProviderKeys } from "./known-providers.ts"
import { healSessionModelOverrides, type IsKnownProvider } from "./remove-session-models.ts"

/** Removes the chosen model from agents and chats if its provider no longer exists: they couldn't answer. */
export async function removeUnavailableModels(): Promise<void> {
  const known = await listKnownProviderKeys()
  await removeModels(key => known.has(key))
}

/** Removes the platform's models from agents and chats: after signing out they are no longer available. */
export const removePlatformModels = () => removeModels(key => key !== platformProviderKey)

async function removeModels(isKnown: IsKnownProvider): Promise<void> {
  await removeAgentModels(isKnown).catch(logAgentFailure)
  const { filesUpdated, sessionsUpdated } = await healSessionModelOverrides(isKnown)
  if (!sessionsUpdated) return
  const counts = `files=${filesUpdated}, sessions=${sessionsUpdated}`
  logger.info(`[api-key] cleared stale session model overrides (${counts})`)
}

async function removeAgentModels(isKnown: IsKnownProvider): Promise<void> {
  for (const { id, overrideModelRef } of (await getAgentsSnapshot()).agents) {
    const provider = parseModelRef(overrideModelRef)?.providerKey
    if (!provider || isKnown(provider)) continue
    try {
      await updateAgentModel(id, null)
      logger.info(`[api-key] cleared stale model override "${overrideModelRef}" on agent "${id}"`)
    } catch (error) {
      logAgentFailure(error)
    }
  }
}

const logAgentFailure = (error: unknown) =>
  logger.warn("[api-key] failed to reconcile agent model overrides", error)
