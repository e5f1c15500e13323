import type { AgentsSnapshot } from "../../../common/host/agents.ts"
import { logger } from "../../core/logger.ts"
import { readGatewayConfig, updateGatewayConfig } from "../../gateway/config/gateway-config.ts"
import { hasLegacyName, mainAgentName, storedAgentEntries } from "./agent-entries.ts"
import { buildAgentsSnapshot } from "./agents-snapshot.ts"

export async function getAgentsSnapshot(): Promise<AgentsSnapshot> {
  const config = await readGatewayConfig()
  if (storedAgentEntries(config).some(hasLegacyName)) await renameMainAgent()
  return buildAgentsSnapshot(config)
}

async function renameMainAgent(): Promise<void> {
  try {
    await updateGatewayConfig(config => {
      const entry = storedAgentEntries(config).find(hasLegacyName)
      if (!entry) return false
      entry.name = mainAgentName
      logger.info("Migrated legacy main agent name to Tessro")
    })
  } catch (error) {
    logger.warn("Failed to migrate legacy main agent name", error)
  }
}
