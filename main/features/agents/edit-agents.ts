import type { AgentsSnapshot } from "../../../common/host/agents.ts"
import { type ConfigChange, updateGatewayConfig } from "../../gateway/config/gateway-config.ts"
import { buildAgentsSnapshot } from "./agents-snapshot.ts"

/**
 * Changes the configuration, and returns all agents as they are then. If `change` returns false, nothing is written.
 * Throws if the file is corrupt.
 */
export async function editAgents(change: ConfigChange): Promise<AgentsSnapshot> {
  let snapshot!: AgentsSnapshot
  await updateGatewayConfig(config => {
    const result = change(config)
    snapshot = buildAgentsSnapshot(config)
    return result
  })
  return snapshot
}
