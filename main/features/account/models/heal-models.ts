import { parseModelRef } from "../../../../common/model-refs.ts"
import { platformProviderKey } from "../../../../common/platform-account.ts"
import { logger } from "../../../core/logger.ts"
import { getAgentsSnapshot } from "../../agents/read-snapshot.ts"
import { updateAgentModel } from "../../agents/update-agent.ts"
import { healSessionModelOverrides, type IsKnownProvider } from "./heal-sessions.ts"
import { listKnownProviderKeys } from "./known-providers.ts"

/** Removes the chosen model from chats and agents if its provider no longer exists: they couldn't answer. */
export async function healModelChoices(): Promise<void> {
  const known = await listKnownProviderKeys()
  await clearChoices(key => known.has(key))
}

/** Removes the platform's models from chats and agents: after signing out they are no longer available. */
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
