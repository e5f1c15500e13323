import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { changeAgentFile, listAgentIds } from "./agent-files.ts"
import { type AuthProfiles, profileIdOf, readAuthProfiles } from "./auth-profiles.ts"

const lockoutFields = [
  "cooldownUntil",
  "cooldownReason",
  "disabledUntil",
  "disabledReason",
  "errorCount",
  "failureCounts",
  "lastFailureAt",
  "blockedUntil",
  "blockedReason",
  "blockedSource",
]

export interface ClearedLockouts {
  /** The number of profiles that the gateway uses again. */
  cleared: number
  agents: string[]
}

/** Ends the cooldown of a provider's credentials: after failures, the gateway doesn't use them for a while. */
export async function clearProviderAuthLockouts(provider: string): Promise<ClearedLockouts> {
  const agents: string[] = []
  let cleared = 0
  for (const agentId of await listAgentIds()) {
    const ids = profileIdsOf(await readAuthProfiles(agentId), provider)
    let clearedHere = 0
    await changeAgentFile(agentId, "auth-state.json", ({ usageStats }) => {
      clearedHere = isPlainObject(usageStats) ? clear(usageStats, ids) : 0
      return clearedHere > 0
    })
    if (!clearedHere) continue
    cleared += clearedHere
    agents.push(agentId)
  }
  if (cleared) {
    const where = `profiles: ${cleared}, agents: ${agents.join(", ")}`
    logger.info(`Cleared Brantlix auth lockouts for provider "${provider}" (${where})`)
  }
  return { cleared, agents }
}

function clear(usageStats: JsonObject, ids: Set<string>): number {
  const locked = [...ids].filter(id => {
    const stats = usageStats[id]
    return isPlainObject(stats) && lockoutFields.some(field => stats[field] !== undefined)
  })
  for (const id of locked) {
    const { lastUsed } = usageStats[id] as JsonObject
    usageStats[id] = typeof lastUsed === "number" ? { lastUsed } : {}
  }
  return locked.length
}

function profileIdsOf({ profiles, order, lastGood }: AuthProfiles, provider: string): Set<string> {
  const own = Object.keys(profiles).filter(id => profiles[id]?.provider === provider)
  const lastGoodId = lastGood?.[provider]
  return new Set([
    ...own,
    ...(order?.[provider] ?? []),
    ...(lastGoodId ? [lastGoodId] : []),
    profileIdOf(provider),
  ])
}
