import type { AppSettings } from "../../../common/app-settings.ts"
import { buildProxyEnv } from "../../network/proxy-env.ts"
import { summarizeProxy } from "../../network/proxy-settings.ts"
import { getUvMirrorEnv } from "../../network/uv-mirrors.ts"
import { buildProviderKeyEnv, userProviderVariables } from "../../providers/key-environment.ts"
import { resolvedPathVariables } from "../config/paths.ts"
import { prependPathEnv } from "./path-env.ts"
import { type Timings, timed } from "./timed.ts"
import type { EnvironmentSource } from "./types.ts"

/** Provider keys, then mirrors, then the proxy: a later source overrides an earlier one. */
const sources: EnvironmentSource[] = [
  { timing: "providerEnvMs", read: buildProviderKeyEnv },
  { timing: "uvEnvMs", read: async () => ({ env: await getUvMirrorEnv() }) },
  { read: settings => ({ env: buildProxyEnv(settings) }) },
]

const serviceManagerVariables = [
  "BRANTLIX_SYSTEMD_UNIT",
  "INVOCATION_ID",
  "SYSTEMD_EXEC_PID",
  "JOURNAL_STREAM",
]

export interface LaunchEnvironment {
  env: NodeJS.ProcessEnv
  loadedProviderKeyCount: number
  proxySummary: string
}

interface EnvironmentRequest {
  settings: AppSettings
  /** Put first on the search path, unless it is null. */
  binDir: string | null
  skipChannels: boolean
  timings: Timings
}

export async function buildLaunchEnvironment(request: EnvironmentRequest): Promise<LaunchEnvironment> {
  const { settings, binDir, timings } = request
  const inherited = stripServiceManagerEnv(process.env)
  delete inherited.NODE_OPTIONS
  const base = binDir ? prependPathEnv(inherited, binDir).env : inherited

  const parts = []
  for (const source of sources) parts.push(await timed(timings, source.timing, () => source.read(settings)))

  const skipChannels = request.skipChannels ? "1" : ""
  return {
    env: {
      ...Object.assign(base, ...parts.map(part => part.env)),
      ...resolvedPathVariables(),
      BRANTLIX_GATEWAY_TOKEN: settings.gatewayToken,
      BRANTLIX_OWN_VARIABLES: JSON.stringify({ ...userProviderVariables(), ...hiddenVariables(settings) }),
      BRANTLIX_SKIP_CHANNELS: skipChannels,
      MIRROWIX_SKIP_CHANNELS: skipChannels,
      BRANTLIX_NO_RESPAWN: "1",
    },
    loadedProviderKeyCount: parts.reduce((sum, part) => sum + (part.providerKeyCount ?? 0), 0),
    proxySummary: summarizeProxy(settings),
  }
}

/**
 * Returns the variables that are hidden from the gateway, but not from the agents' commands, which run as in the user's
 * terminal. Null is for a variable that the user hasn't set.
 */
function hiddenVariables(settings: AppSettings): Record<string, string | null> {
  const proxies = settings.proxyEnabled ? [] : Object.keys(buildProxyEnv(settings))
  return Object.fromEntries(["NODE_OPTIONS", ...proxies].map(name => [name, process.env[name] ?? null]))
}

/**
 * Removes the service manager's variables: a gateway that believes to run as a system service would restart itself,
 * bypassing the application.
 */
export function stripServiceManagerEnv(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return Object.fromEntries(Object.entries(env).filter(([name]) => !serviceManagerVariables.includes(name)))
}
