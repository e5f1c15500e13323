import { activeRuns } from "../agent/active-run.ts"
import { currentConfig } from "../config/config.ts"
import { configFile, gatewayDir, stateDir } from "../core/paths.ts"
import { version } from "../core/version.ts"
import { serverState } from "./server-state.ts"

export function health() {
  const { agents } = currentConfig()
  return {
    status: "ok",
    version,
    uptimeMs: Date.now() - serverState.startedAt,
    activeRuns: activeRuns().length,
    modelConfigured: Boolean(agents?.defaults?.model || agents?.list?.some(agent => agent.model)),
  }
}

export const status = () => ({
  port: serverState.port,
  pid: process.pid,
  paths: { home: gatewayDir(), state: stateDir(), config: configFile() },
  agents: currentConfig().agents?.list?.map(({ id, name }) => ({ id, name })) ?? [{ id: "main" }],
})
