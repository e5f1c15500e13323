import { getAllSettings } from "../../core/settings/settings-store.ts"
import { buildProxyEnv } from "../../network/proxy-env.ts"

/**
 * Returns the environment for a program that downloads something, with the proxy from the settings, or else the one
 * that Tessro was started with.
 */
export async function buildDownloadEnv(): Promise<NodeJS.ProcessEnv> {
  const settings = await getAllSettings()
  return settings.proxyEnabled ? { ...process.env, ...buildProxyEnv(settings) } : process.env
}
