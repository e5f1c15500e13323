import { activeRuns } from "../agent/active-run.ts"
import { currentConfig } from "../config/config.ts"
import { configFile, homeDir, stateDir } from "../core/paths.ts"
import { version } from "../core/version.ts"
import { state } from "./state.ts"

export function health() {
  const { agents } = currentConfig()
  return {
    status: "ok",
    version,
    uptimeMs: Date.now() - state.startedAt,
    activeRuns: activeRuns().length,
    modelConfigured: Boolean(agents?.defaults?.model || agents?.list?.some(agent => agent.model)),
  }
}

export const status = () => ({
  port: state.port,
  pid: process.pid,
  paths: { home: homeDir(), state: stateDir(), config: configFile() },
  agents: currentConfig().agents?.list?.map(({ id, name }) => ({ id, name })) ?? [{ id: "main" }],
})
