import { existsSync } from "node:fs"
import { join } from "node:path"
import { isPlainObject } from "../../../../common/plain-object.ts"
import { valueAt } from "../../config/object-path.ts"
import { getBrantlixPackageRealDir } from "../../config/paths.ts"
import type { PluginRule } from "./settings.ts"

/** This plug-in is part of the gateway now, which rejects the settings for a separate program. */
export const removeAcpxProgram: PluginRule = (plugins, say) => {
  const config = valueAt(plugins, "entries.acpx.config")
  if (!isPlainObject(config)) return
  for (const key of ["command", "expectedVersion"]) {
    if (!(key in config)) continue
    delete config[key]
    say(`Removed legacy plugins.entries.acpx.config.${key}`)
  }
}

/** Removes the install record of a separate copy that is gone or belongs to another gateway. */
export const removeAcpxInstall: PluginRule = (plugins, say) => {
  const { installs } = plugins
  if (!isPlainObject(installs) || !isPlainObject(installs.acpx)) return
  const { sourcePath, installPath } = installs.acpx
  if (![sourcePath, installPath].some(isStale)) return
  delete installs.acpx
  if (!Object.keys(installs).length) delete plugins.installs
  say("Removed stale plugins.installs.acpx metadata")
}

function isStale(path: unknown): boolean {
  if (typeof path !== "string" || !path) return false
  const ours = join(getBrantlixPackageRealDir(), "dist", "extensions", "acpx").replaceAll("\\", "/")
  const found = path.replaceAll("\\", "/")
  return (found.includes("/node_modules/.pnpm/brantlix@") && found !== ours) || !existsSync(path)
}
