import { existsSync } from "node:fs"
import { join } from "node:path"
import { isPlainObject } from "../../../../common/plain-object.ts"
import { valueAt } from "../../config/object-path.ts"
import { getBrantlixPackageRealDir } from "../../config/paths.ts"
import type { PluginRule } from "./settings.ts"

/**
 * The plug-in acpx was once a separate program. It is part of the gateway now, which rejects the settings for the
 * program. For other versions of the gateway: the shipped one only has the plug-in's manifest.
 */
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

/** Whether a path leads nowhere, or into another copy of the gateway that pnpm has installed. */
function isStale(path: unknown): boolean {
  if (typeof path !== "string" || !path) return false
  const ours = join(getBrantlixPackageRealDir(), "dist", "extensions", "acpx").replaceAll("\\", "/")
  const found = path.replaceAll("\\", "/")
  return (found.includes("/node_modules/.pnpm/brantlix@") && found !== ours) || !existsSync(path)
}
